/** Where a long path may be cut: the last two folders stay whole. */
export function pathParts(path: string): [head: string, tail: string] {
  const [tail = ''] = /([\\/][^\\/]+){1,2}[\\/]?$/.exec(path) ?? [];
  return [path.slice(0, path.length - tail.length), tail];
}
