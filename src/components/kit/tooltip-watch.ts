const restMs = 500;
/** Between neighbours the next tooltip needs no rest. */
const warmMs = 300;
/** Time to reach the tooltip itself with the pointer. */
const leaveMs = 120;

type Show = (anchor: Element | undefined) => void;

const tipped = (target: EventTarget | null) =>
  target instanceof Element ? (target.closest('[data-tip]') ?? undefined) : undefined;

/** Follows pointer and focus through the page and tells which element's tooltip is due. */
export function watchTooltips(page: Document, show: Show) {
  let shown: Element | undefined;
  let hovered: Element | undefined;
  let hiddenAt = -warmMs;
  let timer = 0;

  const set = (anchor: Element | undefined, afterMs = 0) => {
    clearTimeout(timer);
    const change = () => {
      if (shown && !anchor) hiddenAt = performance.now();
      if (shown !== anchor) show(anchor);
      shown = anchor;
    };
    if (afterMs > 0) timer = window.setTimeout(change, afterMs);
    else change();
  };
  const stop = new AbortController();
  const on = <Name extends keyof DocumentEventMap>(name: Name, act: (event: DocumentEventMap[Name]) => void) =>
    page.addEventListener(name, act, { capture: true, passive: true, signal: stop.signal });

  on('pointerover', ({ target, pointerType, buttons }) => {
    if (pointerType === 'touch' || buttons !== 0) return;
    if (target instanceof Element && target.closest('[role="tooltip"]')) return clearTimeout(timer);
    const next = tipped(target);
    if (next === hovered && next) return next === shown ? clearTimeout(timer) : undefined;
    hovered = next;
    if (!next) return set(undefined, leaveMs);
    const isWarm = shown !== undefined || performance.now() - hiddenAt < warmMs;
    return set(next, isWarm ? 0 : restMs);
  });
  on('pointerdown', ({ target }) => {
    hovered = tipped(target);
    // Pressing a control that is off asks for its reason.
    set(hovered?.matches('[aria-disabled="true"]') ? hovered : undefined);
  });
  on('focusin', ({ target }) => {
    // A text field always counts as focus-visible, and there a tooltip would lie over the typing.
    const isTyping = target instanceof HTMLInputElement && target.type !== 'range' && !target.readOnly;
    if (target instanceof Element && target.matches(':focus-visible') && !isTyping) set(tipped(target));
  });
  on('focusout', () => set(undefined));
  on('keydown', ({ key, target }) => {
    const staysOff = key !== 'Escape' && target instanceof Element && target.matches('[aria-disabled="true"]');
    if (!staysOff) set(undefined);
  });
  on('wheel', () => set(undefined));
  page.documentElement.addEventListener('pointerleave', () => set(undefined), { signal: stop.signal });
  return () => {
    clearTimeout(timer);
    stop.abort();
  };
}
