export type Figure = {
  name: string;
  value: number;
  unit: string;
  /** The same measure of what it is compared with, taken in the same run. */
  against?: number;
};

const rounded = (value: number) => Number(value.toPrecision(4));

/** Prints one result of a benchmark: a JSON line. */
export function figure({ name, value, unit, against }: Figure) {
  const line: Figure = { name, value: rounded(value), unit };
  if (against !== undefined) line.against = rounded(against);
  console.log(JSON.stringify(line));
}

/** The middle one of several measures: a machine with other work on it spoils a mean. */
export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = sorted.length >> 1;
  const upper = sorted[middle] ?? Number.NaN;
  return sorted.length % 2 ? upper : ((sorted[middle - 1] ?? Number.NaN) + upper) / 2;
}
