import { useSyncExternalStore } from 'react';
import type { FollowedValue } from '../view/followed-value.ts';
import type { RosterModel } from './build-roster.ts';
import { KillList } from './kill-feed.tsx';
import { TeamPanel } from './team-panel.tsx';

export type RosterStore = FollowedValue<RosterModel | null>;

const useRoster = (store: RosterStore) => useSyncExternalStore(store.subscribe, store.get);

/** Beside the board's square and a little over its empty corners; not at all where it would cover the map. */
const place = 'w-[clamp(8.5rem,calc((100cqw-100cqh)/2-1rem),15rem)] [@container(max-aspect-ratio:7/5)]:hidden';

/** Both teams at the board's moment. */
export function Roster({ store }: { store: RosterStore }) {
  const roster = useRoster(store);
  if (!roster) return null;
  const { ct, t, ctScore, tScore, hasEquip } = roster;
  return (
    <>
      <TeamPanel side="CT" score={ctScore} rows={ct} hasEquip={hasEquip} className={`left-3 ${place}`} />
      <TeamPanel side="T" score={tScore} rows={t} hasEquip={hasEquip} className={`right-3 ${place}`} />
    </>
  );
}

export const KillFeed = ({ store }: { store: RosterStore }) => <KillList feed={useRoster(store)?.feed ?? []} />;
