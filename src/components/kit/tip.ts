/** What a tooltip says: the name and its key, then why it is off or what it means. */
export type Tip = {
  label?: string;
  chord?: string;
  reason?: string;
  /** A second key that changes what happens. */
  also?: { chord: string; does: string };
};

/** Any element with this attribute has a tooltip, see `Tooltips`. */
export function tipAttribute(tip: Tip | string | undefined, reason?: string) {
  const said: Tip = { ...(typeof tip === 'string' ? { label: tip } : tip), ...(reason && { reason }) };
  return said.label || said.reason ? { 'data-tip': JSON.stringify(said) } : undefined;
}

export const readTip = (element: Element) => JSON.parse(element.getAttribute('data-tip') ?? '{}') as Tip;
