/*
 * Lists kills in the order they come in, each as killer, helper, weapon and victim, with names in
 * the colour of their side. It picks nothing out itself: which kills are recent enough was settled
 * when the feed was built.
 */
import { weaponLabel } from '../../../shared/labels/weapon-label.ts';
import type { Side } from '../../../shared/records/basics.ts';
import { cx } from '../../kit/class-names.ts';
import type { KillFeedEntry } from './build-roster.ts';

/**
 * Without a known side the name is grey.
 */
const inkOf = (side: Side | null) =>
  side === 'CT' ? 'text-side-ct-ink' : side === 'T' ? 'text-side-t-ink' : 'text-muted-foreground';

/** Players choose their names: the longest ones would cover the board. */
const nameStyle = 'max-w-40 truncate';

/**
 * What doesn't apply yields false and is filtered out before joining: a headshot through smoke
 * reads as the weapon's label, then "headshot, through smoke".
 */
const howOf = ({ weapon, headshot, smoke, wallbang }: KillFeedEntry) =>
  [weaponLabel(weapon), headshot && 'headshot', wallbang && 'through a wall', smoke && 'through smoke']
    .filter(Boolean)
    .join(', ');

/** Who has just killed whom. */
export const KillList = ({ feed }: { feed: readonly KillFeedEntry[] }) => (
  <ul aria-label="Kills" className="flex flex-col items-end gap-1 text-micro">
    {feed.map((entry) => (
      <li key={entry.key} className="flex gap-2">
        {entry.attackerName && <span className={cx(nameStyle, inkOf(entry.attackerSide))}>{entry.attackerName}</span>}
        {entry.assisterName && (
          <span className={cx(nameStyle, inkOf(entry.assisterSide))}>
            + {entry.assisterName}
            {entry.assistedFlash && ' (flash)'}
          </span>
        )}
        <span className="shrink-0 text-muted-foreground">{howOf(entry)}</span>
        <span className={cx(nameStyle, inkOf(entry.victimSide))}>{entry.victimName}</span>
      </li>
    ))}
  </ul>
);
