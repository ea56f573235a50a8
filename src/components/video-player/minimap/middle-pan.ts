/** On a board that can be dragged with the middle button. */
export const boardPanAttribute = 'data-board-pan';

export const isPanButton = (button: number) => button === 0 || button === 1;

function findPanTarget(x: number, y: number, pressed: Element): Element | undefined {
  for (const element of document.elementsFromPoint(x, y)) {
    const board = element.closest(`[${boardPanAttribute}]`);
    if (board && !board.contains(pressed) && !pressed.contains(board)) return board;
  }
  return undefined;
}

/** Hands a middle press on something over a board to the board. Answers whether there was one. */
export function forwardMiddlePress(event: PointerEvent): boolean {
  if (event.button !== 1 || !(event.target instanceof Element)) return false;
  const board = findPanTarget(event.clientX, event.clientY, event.target);
  if (!board) return false;
  event.preventDefault();
  event.stopPropagation();
  const { pointerId, pointerType, isPrimary, button, buttons, clientX, clientY, screenX, screenY } = event;
  board.dispatchEvent(
    new PointerEvent('pointerdown', {
      bubbles: true,
      cancelable: true,
      composed: true,
      pointerId,
      pointerType,
      isPrimary,
      button,
      buttons,
      clientX,
      clientY,
      screenX,
      screenY,
    }),
  );
  return true;
}

/** On a layer over a board that needs no wheel of its own. */
export const wheelThroughAttribute = 'data-wheel-through';

/** Hands the wheel to the board under such a layer. */
export function forwardWheel(event: WheelEvent) {
  const { target, clientX, clientY, deltaX, deltaY, deltaMode, ctrlKey } = event;
  if (!(target instanceof Element) || !target.matches(`[${wheelThroughAttribute}]`)) return;
  const board = findPanTarget(clientX, clientY, target);
  if (!board) return;
  event.preventDefault();
  const init = { clientX, clientY, deltaX, deltaY, deltaMode, ctrlKey, bubbles: true, cancelable: true };
  board.dispatchEvent(new WheelEvent('wheel', init));
}
