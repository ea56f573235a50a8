const textInputs = new Set(['text', 'search', 'email', 'url', 'tel', 'password', 'number', 'date', 'time']);

/** Whether a key press there belongs to text that is being typed. */
export function isTextEntry(target: EventTarget | null) {
  if (!(target instanceof HTMLElement)) return false;
  if (target.isContentEditable || target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement) {
    return true;
  }
  return target instanceof HTMLInputElement && textInputs.has(target.type);
}

const layers = '[role="dialog"][data-open], [role="alertdialog"][data-open], [role="menu"][data-open]';

/** A dialog or menu is open: the page's own keys wait. */
export const isLayerOpen = () => document.querySelector(layers) !== null;

/**
 * Space and Enter press the control that the user reached by keyboard. After a mouse click the focus stays behind
 * unseen, and the same keys belong to the page again.
 */
export function pressesFocusedControl({ key, target }: KeyboardEvent) {
  if (key !== ' ' && key !== 'Enter') return false;
  return (
    target instanceof Element &&
    target.matches(':is(button, a[href], summary, input, [role], [tabindex]):focus-visible')
  );
}
