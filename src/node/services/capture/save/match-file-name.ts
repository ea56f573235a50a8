import { readdir } from 'node:fs/promises';
import { basename, extname } from 'node:path';

/** Such as `de_mirage_2026-01-31_18-01-00`, in the player's own time. */
export function matchFileName(map: string | null, startMs: number): string {
  const start = new Date(startMs);
  const two = (value: number) => String(value).padStart(2, '0');
  const date = [start.getFullYear(), two(start.getMonth() + 1), two(start.getDate())].join('-');
  const time = [start.getHours(), start.getMinutes(), start.getSeconds()].map(two).join('-');
  // Maps of the workshop have a path for a name.
  const place =
    map
      ?.split('/')
      .at(-1)
      ?.replace(/[^\w-]/g, '_')
      .slice(0, 60) || 'match';
  return `${place}_${date}_${time}`;
}

/** The name, numbered when a file of these folders or a running save has it already. */
export async function freeMatchName(name: string, folders: readonly string[], claimed: readonly string[]) {
  const files = await Promise.all(folders.map((folder) => readdir(folder).catch(() => [])));
  const taken = new Set([...files.flat(), ...claimed.map((path) => basename(path))].map(withoutEnding));
  let free = name;
  for (let count = 2; taken.has(free.toLowerCase()); count++) free = `${name}_${count}`;
  return free;
}

const withoutEnding = (file: string) => basename(file, extname(file)).toLowerCase();
