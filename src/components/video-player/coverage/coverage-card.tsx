/*
 * Covers the video with a card wherever the recording has nothing to show for the match. The
 * playhead's time is turned into a gap between the covered spans, the gap into a title, a reason
 * and a skip button, and for a death also into the kill and the team-mates left. The card goes
 * away while the user scrubs, and the 2D replay is offered as the other way on.
 */
import { CrosshairSimpleIcon } from '@phosphor-icons/react';
import { useMemo } from 'react';
import { tickrateOf } from '../../../shared/game-constants.ts';
import type { ArtifactKill } from '../../../shared/records/artifact.ts';
import type { DemoSnapshot } from '../../../shared/records/demo-snapshot.ts';
import { weaponLabel } from '../../../shared/labels/weapon-label.ts';
import { Button } from '../../kit/button.tsx';
import { cx } from '../../kit/class-names.ts';
import { Glyph } from '../../kit/glyph.tsx';
import type { Playback } from '../playback/playback.ts';
import { type Playhead, usePlayhead } from '../playback/playhead.ts';
import { longestFrameSeconds } from '../playback/seek-engine.ts';
import type { ReviewProps } from '../review-parts.ts';
import { useScrubbing } from '../stage/use-scrubbing.ts';
import { useMatchFacts } from '../use-match-facts.ts';
import { type CoverageGap, coverageCard, coverageGapAt } from './coverage-gap.ts';
import { coveredSpans } from './covered-spans.ts';

/** A view that ends this close to its match has shown all of it. */
const endSlackSeconds = 20;

/**
 * Finds the gap under the playhead in two steps: the playhead is watched only for the gap's start,
 * a plain number that stays equal from frame to frame, and the whole gap is then worked out from
 * that number.
 */
function useGap({ match, snapshot, playhead }: CoverageCardProps): CoverageGap<ArtifactKill> | undefined {
  const { rounds = noRounds, kills, ...facts } = useMatchFacts(match.path, snapshot);
  const tickrate = tickrateOf(facts);
  // Kept for as long as `match` is the same object, since `gapAt` reads the spans for every time
  // it is asked about.
  const spans = useMemo(() => coveredSpans(match), [match]);
  // Not always the one whose match it is.
  const povSteamId = match.povRender?.steamId;
  const gapAt = (seconds: number) => {
    // Without a player, rounds or spans there is nothing to compare, so no card appears.
    if (!povSteamId || rounds.length === 0 || spans.length === 0) return undefined;
    const gap = coverageGapAt(spans, seconds, { povSteamId, rounds, tickrate, kills });
    // Gaps before and between spans pass as they are; only the one at the end has to be long
    // enough to matter.
    if (gap?.kind !== 'after') return gap;
    // Compared in demo ticks. At 64 ticks a second the slack is 1280: with the last round ending
    // at tick 100,000, a video that ends at 98,000 gets the card and one that ends at 98,800
    // doesn't. The assertions hold because both lists were found non-empty above.
    return spans.at(-1)!.endTick < rounds.at(-1)!.endTick - endSlackSeconds * tickrate ? gap : undefined;
  };
  // The same gap starts at the same moment. The frame that a skip out of it shows may begin a little before its target.
  const start = usePlayhead(playhead, (seconds) => gapAt(seconds + longestFrameSeconds)?.start);
  // Tested against undefined because 0 is the start of the gap before the first span. Asking again
  // at the start finds the same gap, as a span no longer covers its own end.
  return start === undefined ? undefined : gapAt(start);
}

/**
 * One shared array, so the default for missing rounds isn't a new object at each render.
 */
const noRounds: never[] = [];

/** Who killed whom, with what. */
function KillLine({ kill }: { kill: ArtifactKill }) {
  const { attackerName, victimName = '', weapon, headshot } = kill;
  // `||` also catches an empty name, not just a missing one.
  const killer = attackerName || 'The world';
  const name = (text: string) => (
    <span title={text} className="max-w-32 truncate font-medium">
      {text}
    </span>
  );
  // Read out as one sentence through the label, since the headshot is only an icon on screen.
  return (
    <p
      role="img"
      aria-label={`${killer} killed ${victimName} with ${weaponLabel(weapon)}${headshot ? ', headshot' : ''}`}
      className="flex items-center gap-2"
    >
      {name(killer)}
      <span className="text-muted-foreground">{weaponLabel(weapon)}</span>
      {headshot && <Glyph icon={CrosshairSimpleIcon} size={12} />}
      {name(victimName)}
    </p>
  );
}

/** How many of the team were still alive when the player died. */
function matesLeft(death: ArtifactKill, { players }: DemoSnapshot, kills: readonly ArtifactKill[]) {
  // The victim is the player whose recording this is; `coverageGapAt` picks deaths by that id.
  const { victimSteamId: povSteamId } = death;
  const team = players.find(({ steamId }) => steamId === povSteamId)?.teamNum;
  const mates = players.filter(({ steamId, teamNum }) => teamNum === team && steamId !== povSteamId);
  // Deaths in the same tick count too, so a team-mate killed by the same blast isn't shown as
  // alive.
  const dead = kills.filter(({ round, tick }) => round === death.round && tick <= death.tick);
  // Checks each mate against the dead instead of subtracting counts, so enemy deaths in the list
  // don't matter. With four mates of whom one died earlier in the round, this gives 3 of 4.
  const left = mates.filter(({ steamId }) => !dead.some(({ victimSteamId }) => victimSteamId === steamId));
  return { left: left.length, total: mates.length };
}

/** One dot for each, as long as they can be counted at a glance. */
function TeamDots({ left, total }: { left: number; total: number }) {
  // Nothing is drawn for a player without team-mates or with more than eight.
  if (total === 0 || total > 8) return null;
  const label = left === 1 ? '1 team-mate left' : `${left} team-mates left`;
  return (
    <span role="img" aria-label={label} title={label} className="inline-flex gap-1">
      {Array.from({ length: total }, (_, i) => (
        <i key={i} className={cx('size-1.5 rounded-pill', i < left ? 'bg-foreground' : 'bg-muted-foreground/40')} />
      ))}
    </span>
  );
}

type CoverageCardProps = Pick<ReviewProps, 'match' | 'snapshot' | 'seek'> & {
  playback: Playback;
  playhead: Playhead;
  /** Opens the board in the recording's place. */
  onBoard(): void;
};

/** Where the video has nothing to show it says why, and how to go on. */
export function CoverageCard(props: CoverageCardProps) {
  // Every hook below has to run before the early return, because React needs the same hooks in the
  // same order at each render.
  const { match, snapshot, seek, playback, onBoard } = props;
  const gap = useGap(props);
  const isScrubbing = useScrubbing(playback.holder);
  const { kills } = useMatchFacts(match.path, snapshot);
  // While scrubbing the card would hide the picture that the user is searching by.
  if (!gap || isScrubbing) return null;
  const name = match.povRender?.playerName || 'The player';
  // A gap after the last span has no `skipTo`; its text sets `skipOff` instead, which gives the
  // skip button its reason for being disabled.
  const { title, detail, skipLabel, skipOff } = coverageCard(gap, name);
  return (
    <div className="absolute inset-0 grid place-items-center bg-board-bg">
      <div role="status" className="grid justify-items-center gap-3 p-6 text-center text-base">
        <h2 className="text-title">{title}</h2>
        {gap.kind === 'between' && gap.death && snapshot && (
          <>
            <KillLine kill={gap.death} />
            {kills && <TeamDots {...matesLeft(gap.death, snapshot, kills)} />}
          </>
        )}
        <p className="text-muted-foreground">{detail}</p>
        <div className="flex gap-2">
          <Button
            look="primary"
            disabledReason={skipOff && 'The video ends here'}
            tip={{ reason: 'Where the POV goes on' }}
            onClick={() => 'skipTo' in gap && seek(gap.skipTo)}
          >
            {skipLabel}
          </Button>
          <Button tip={{ reason: 'Shows everyone, at any moment of the match' }} onClick={onBoard}>
            Watch the 2D replay
          </Button>
        </div>
      </div>
    </div>
  );
}
