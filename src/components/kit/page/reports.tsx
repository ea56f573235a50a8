/*
 * Keeps the latest five reports in module state, so that handlers anywhere can add one and a
 * mounted `Reports` redraws.
 */
import { useSyncExternalStore } from 'react';

type Report = { id: number; text: string };

let reports: readonly Report[] = [];
const listeners = new Set<() => void>();

const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
};

/** Tells at the foot of the page what a control asked for. */
export function report(text: string) {
  // React redraws because the array is a new one. Ids continue from the last kept entry: after 1
  // to 5 comes 6, and 1 drops out.
  reports = [...reports, { id: (reports.at(-1)?.id ?? 0) + 1, text }].slice(-5);
  for (const listener of listeners) listener();
}

export const says = (text: string) => () => report(text);

export function Reports() {
  const lines = useSyncExternalStore(subscribe, () => reports);
  return (
    <ol aria-label="Reported" className="flex min-h-4 gap-6 text-muted-foreground">
      {lines.map(({ id, text }) => (
        <li key={id}>{text}</li>
      ))}
    </ol>
  );
}
