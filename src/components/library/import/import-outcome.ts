/*
 * Turns the counts and errors of an import into one notice. The order of the checks matters:
 * errors with nothing begun come first, then demos that began, then packages, and last the cases
 * where nothing came of it.
 */
import type { client } from '../../app/rpc/procedures.ts';
import type { NoticeTone } from '../../notices/notice.ts';

export type ImportResult = Awaited<ReturnType<typeof client.demo.importDemoFiles.mutate>>;

type Told = { tone: NoticeTone; title: string; detail?: string; rawError?: string };

const counted = (count: number, word: string) => `${count} ${word}${count === 1 ? '' : 's'}`;

/** What an import came to, in words; nothing where its packages will tell for themselves. */
export function importOutcome(result: ImportResult): Told | undefined {
  const { started, discovered, archiveErrors, packageCount, packageErrors } = result;
  const problems = [
    ...archiveErrors.map(({ archiveName, message }) => ({ name: archiveName, message })),
    ...packageErrors.map(({ packageName, message }) => ({ name: packageName, message })),
  ];
  // The first problem, even if there are several; its message becomes the detail.
  const [only] = problems;
  const rawError = problems.map(({ name, message }) => `${name}: ${message}`).join('\n') || undefined;
  if (started === 0 && only) {
    const title =
      problems.length === 1 ? `Couldn't import ${only.name}` : `Couldn't import ${counted(problems.length, 'file')}`;
    return { tone: 'error', title, detail: only.message, rawError };
  }
  if (started > 0) {
    const title = `Importing ${counted(started, 'demo')}`;
    // Failed archives and packages plus demos that were found but not begun. With 1 begun, 2 found
    // and 1 broken archive that is 1 + 2 - 1 = 2 files.
    const missed = problems.length + discovered - started;
    if (missed > 0) return { tone: 'warning', title, detail: `${counted(missed, 'file')} couldn't be read.`, rawError };
    const [it, joins, lands] =
      started === 1 ? ['It', 'joins its recording', 'lands'] : ['They', 'join their recordings', 'land'];
    return { tone: 'info', title, detail: `${it} ${joins}, or ${lands} in New with a 2D replay.` };
  }
  // Reached only when nothing began and nothing failed.
  if (packageCount > 0) return undefined;
  if (discovered > 0) return { tone: 'error', title: "Couldn't import demos", detail: "They couldn't be read." };
  return { tone: 'info', title: 'Nothing to import', detail: 'There is no demo in there.' };
}
