import { changesBetween, type ListRules, type ListUpdate } from '../../shared/library/list-updates.ts';

/** The whole list first, then only what differs. Nothing before there is a list. */
export async function* followList<Entry>(
  lists: AsyncIterable<readonly Entry[] | undefined>,
  rules: ListRules<NoInfer<Entry>>,
): AsyncGenerator<ListUpdate<Entry>, void> {
  let sent: readonly Entry[] | undefined;
  for await (const list of lists) {
    if (!list) continue;
    const update = sent ? changesBetween(sent, list, rules) : list;
    sent = list;
    if (update) yield update;
  }
}
