import { formatDate } from '../../shared/format-date.ts';
import { mapDisplayName } from '../../shared/maps/map-names.ts';

export type LostMatch = {
  /** When it was played, wall-clock ms. */
  dateMs: number;
  mapName: string;
  isInLibrary: boolean;
  isImporting: boolean;
};

type LostMatchNote = { note: string; /** Why there is nothing to import. */ actionDisabledReason?: string };

/** What has become of a match that wasn't saved: its demo may still give it a replay. */
export function lostMatchNote({ dateMs, mapName, isInLibrary, isImporting }: LostMatch, nowMs: number): LostMatchNote {
  const match = `Your ${formatDate(dateMs, nowMs)} ${mapDisplayName(mapName)}`;
  if (isInLibrary) {
    return { note: `${match} has its 2D replay in your matches.`, actionDisabledReason: "It's in your matches" };
  }
  if (isImporting) return { note: `${match} is getting its 2D replay.`, actionDisabledReason: 'Importing it now' };
  return { note: `${match} can still get its 2D replay.` };
}

type Action = { type: string };

/** A notice as the list of background work reads it. */
export type BackgroundNotice = {
  key: string;
  note?: string;
  mapName?: string;
  action?: Action;
  actionDisabledReason?: string;
  rawError?: string;
  dismissAction?: Action;
  followUps?: FollowUp[];
};

type FollowUp = Pick<BackgroundNotice, 'key' | 'action' | 'actionDisabledReason' | 'rawError'> & { note: string };

type Roles<Notice> = { isLead(notice: Notice): boolean; isLost(notice: Notice): boolean };

const followUpOf = ({ key, note, mapName, action, actionDisabledReason, rawError }: BackgroundNotice): FollowUp => ({
  key,
  note: note ?? (mapName ? `Your ${mapName} match wasn't saved.` : "That match wasn't saved."),
  ...(action?.type === 'import-lost-match' && { action, actionDisabledReason }),
  rawError,
});

/** One notice for all matches that a trouble has cost, instead of one each. They are dismissed together. */
export function groupLostMatches<Notice extends BackgroundNotice>(
  notices: readonly Notice[],
  { isLead, isLost }: Roles<Notice>,
): readonly (Notice | BackgroundNotice)[] {
  const lead = notices.find(isLead);
  const lost = notices.filter((notice) => notice !== lead && isLost(notice));
  if (!lead || lost.length === 0) return notices;
  const actions = [lead, ...lost].flatMap(({ dismissAction }) => dismissAction ?? []);
  const dismissAction = { type: 'dismiss-together', label: 'Dismiss', actions };
  return notices
    .filter((notice) => !lost.includes(notice))
    .map((notice) => (notice === lead ? { ...lead, followUps: lost.map(followUpOf), dismissAction } : notice));
}
