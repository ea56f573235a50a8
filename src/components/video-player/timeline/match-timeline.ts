/*
 * Collects all that the bar draws of one match into a single object. The video's own markers are
 * the base; the snapshot and the kill list add who fought whom, and Leetify's data goes into
 * results, opening duels and ratings. The order matters: fights are matched first because trades
 * compare enemies, and the trades then go into the kill and death markers. Bomb and clutch markers
 * are built once, to be returned and to be turned into spans.
 */
import { halfRounds } from '../../../shared/game-constants.ts';
import type { ArtifactKill } from '../../../shared/records/artifact.ts';
import type { DemoSnapshot } from '../../../shared/records/demo-snapshot.ts';
import type { LeetifyMatch } from '../../../shared/records/leetify.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { isBot, isOnTeam } from '../../../shared/replay/players.ts';
import { matchFights, povFights } from './demo-fights.ts';
import {
  assistMarkers,
  type BarClock,
  bombMarkers,
  clutchMarkers,
  deathMarkers,
  killMarkers,
  openingDuelMarkers,
} from './markers.ts';
import { matchStartIn, roundEntries, roundResults, shownEntries, sideSwitches } from './round-entries.ts';
import { clutchSpans, postPlantSpans, ratingBars } from './bar-spans.ts';
import { teamFights } from './team-fights.ts';
import { findTrades } from './trades.ts';

type Input = {
  match: LibraryVideo;
  durationSeconds: number;
  snapshot?: DemoSnapshot;
  /** Everyone's, for trades among the team. */
  kills?: readonly ArtifactKill[];
  leetify?: Pick<LeetifyMatch, 'openingDuels' | 'roundResults' | 'rounds'> | null;
};

export type MatchTimeline = ReturnType<typeof matchTimeline>;

/** Everything that the bar shows of a match. */
export function matchTimeline({ match, durationSeconds, snapshot, kills = [], leetify }: Input) {
  // Second 0 of the bar. Without a recorded start, the time of creation takes its place, and each
  // position is counted from there.
  const videoStartTime = match.videoStartTime ?? match.created;
  const clock: BarClock = { videoStartTime, durationSeconds, roundCalibration: match.roundCalibration };
  const fights = povFights(snapshot);
  // The match's markers don't name the other player here, so each is looked up among the
  // snapshot's fights. Without those the lists are empty.
  const killFight = matchFights(match.killMarkers, fights?.kills ?? []);
  const deathFight = matchFights(match.deathMarkers, fights?.deaths ?? []);
  // Without a snapshot, trades are sought among the player's own kills and deaths alone.
  const team = snapshot ? teamFights(snapshot, kills) : { kills: [], deaths: [] };
  const trades = findTrades(
    [...match.killMarkers.map((kill) => ({ ...kill, enemy: killFight(kill)?.victimSteamId })), ...team.kills],
    [...match.deathMarkers.map((death) => ({ ...death, enemy: deathFight(death)?.attackerSteamId })), ...team.deaths],
  );

  // Until the video has loaded, no round has a place.
  const entries = durationSeconds > 0 ? roundEntries(match.roundMarkers, clock, matchStartIn(match)) : [];
  const results = roundResults(match.roundMarkers, match.roundResultMarkers, leetify?.roundResults);
  const bomb = bombMarkers(match.bombMarkers, clock);
  const clutches = clutchMarkers(match.clutchMarkers, clock);
  // Left edges of the rounds in percent, which keep a planted bomb's span from running into the
  // next round.
  const roundStarts = shownEntries(entries).map(({ positionPercentage }) => positionPercentage);
  // Bots don't count towards the size of the match, which decides how long a half is. Without a
  // snapshot the count is 0.
  const people = snapshot?.players.filter((player) => isOnTeam(player) && !isBot(player)).length ?? 0;
  // Opening duels need to know who the player is; with neither id their list stays empty.
  const steamId = snapshot?.povSteamId ?? match.povPlayerSteamId;
  return {
    durationSeconds,
    entries,
    results,
    switches: sideSwitches(entries, halfRounds(people)),
    kills: killMarkers(match.killMarkers, clock, trades, killFight),
    deaths: deathMarkers(match.deathMarkers, clock, trades, deathFight),
    assists: assistMarkers(match.assistMarkers, clock),
    bomb,
    postPlants: postPlantSpans(bomb, roundStarts, durationSeconds),
    clutches,
    clutchSpans: clutchSpans(clutches),
    openingDuels: steamId ? openingDuelMarkers(leetify?.openingDuels ?? [], match.roundMarkers, steamId, clock) : [],
    ratings: ratingBars(entries, leetify?.rounds, results),
  };
}
