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

let reachedByKeyboard: EventTarget | null = null;
let isFollowing = false;

/** Remembers how the focus came where it is: the first key after a click makes `:focus-visible` true there as well. */
export function followFocus() {
  if (isFollowing) return;
  isFollowing = true;
  document.addEventListener('focusin', ({ target }) => {
    reachedByKeyboard = target instanceof Element && target.matches(':focus-visible') ? target : null;
  });
}

/** After a mouse click the focus stays behind unheeded, and arrow keys belong to the page. */
export const isReachedByKeyboard = (target: EventTarget) => !isFollowing || target === reachedByKeyboard;

/**
 * Space and Enter press the control that the user reached by keyboard. After a mouse click the focus stays behind
 * unheeded, and the same keys belong to the page.
 */
export const pressesFocusedControl = ({ key, target }: KeyboardEvent) =>
  (key === ' ' || key === 'Enter') && target === reachedByKeyboard && target !== document.body;

/** Keeps the ring of `:focus-visible` away from a control that was only clicked, until the focus leaves it. */
export function hideRingOfClicked({ target }: KeyboardEvent) {
  if (!(target instanceof HTMLElement) || target === document.body || target === reachedByKeyboard) return;
  if ('clicked' in target.dataset) return;
  target.dataset.clicked = '';
  target.addEventListener('blur', () => delete target.dataset.clicked, { once: true });
}
