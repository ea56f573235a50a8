/** A second press this soon belongs to a double click, not to a decision. */
const guardMs = 400;

/** Tells what a press on a destructive button does, from the time when it was armed. */
export function pressTwice(armedAtMs: number | undefined, nowMs: number) {
  if (armedAtMs === undefined) return 'arm';
  return nowMs - armedAtMs < guardMs ? 'ignore' : 'confirm';
}
