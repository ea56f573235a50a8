export const matchCount = (count: number) => `${count} ${count === 1 ? 'match' : 'matches'}`;

/** One by its name, several by their number. */
export const nameOrCount = (names: readonly string[]) =>
  names.length === 1 && names[0] ? names[0] : matchCount(names.length);

export const failures = (count: number) => (count > 0 ? `, ${count} failed` : '');
