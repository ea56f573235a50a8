/*
 * Adds a view recorded on another PC to an artifact and writes the result. The gzipped JSON is
 * unpacked under size limits, checked against a schema, decoded, given this artifact's player and
 * weapon indexes, and encoded again. Input that doesn't fit ends in false or null, while an error
 * from writing the artifact reaches the caller. The identity taken before the merge is stored with
 * the result, so later merges can still be matched to the same replay.
 */
import { createHash } from 'node:crypto';
import { readFileSync, statSync } from 'node:fs';
import { gunzipSync } from 'node:zlib';
import { z } from 'zod';
import type { Artifact, PovTicksDocument } from '../../../../shared/records/artifact.ts';
import { decodePovTicks, encodePovTicks, povColumnNames, rowCountOf } from './pov-ticks.ts';
import { writeArtifact } from './write-artifact.ts';

const largestFileBytes = 4 * 2 ** 20;
const largestTextBytes = 64 * 2 ** 20;
const mostWeapons = 512;
const longestWeaponName = 96;
/** Some four hours. */
const mostTicks = 2 ** 20;

const wholeList = z.array(z.int());
const documentSchema = z.object({
  format: z.literal(1),
  povSteamId: z.string(),
  weapons: z.array(z.string().max(longestWeaponName)).max(mostWeapons),
  povTicks: z
    .object({
      format: z.literal(1),
      playerIdx: z.int().default(0),
      runs: z.array(z.int().nonnegative()).refine(({ length }) => length % 2 === 0),
      ...(Object.fromEntries(povColumnNames.map((name) => [name, wholeList])) as Record<
        (typeof povColumnNames)[number],
        typeof wholeList
      >),
    })
    .refine((povTicks) => {
      // The count comes from the run lengths alone, so a short list of runs that promises millions
      // of rows is refused before decoding allocates arrays for them.
      const count = rowCountOf(povTicks);
      return count > 0 && count <= mostTicks && povColumnNames.every((name) => povTicks[name].length === count);
    }),
});

/** The document, if it is one and shows this player. */
function validatePovTicksDocument(document: unknown, povSteamId: string): PovTicksDocument | null {
  // When parsing fails, `data` is undefined and can't equal the id, so a malformed document and
  // one of another player both end as null.
  const { data } = documentSchema.safeParse(document);
  return data?.povSteamId === povSteamId ? data : null;
}

/** The artifact with a player's own view as another PC recorded it; null when the two don't fit. */
export function mergePovTicks(artifact: Artifact, document: unknown, povSteamId: string): Artifact | null {
  const valid = validatePovTicksDocument(document, povSteamId);
  const playerIdx = artifact.players.findIndex(({ steamId }) => steamId === povSteamId);
  if (!valid || playerIdx < 0) return null;
  try {
    const view = decodePovTicks(valid.povTicks);
    const weapons = [...(artifact.weapons ?? [])];
    // Maps the document's weapon indexes to this artifact's. -1 stands for itself from the start,
    // so a row without a weapon keeps it.
    const known = new Map<number, number>([[-1, -1]]);
    const indexOf = (index: number) => {
      let own = known.get(index);
      if (own === undefined) {
        const name = valid.weapons[index];
        own = name === undefined ? -1 : weapons.indexOf(name);
        // `push` answers the new length, so one less is the index of the added name: a fourth name
        // gets 3. The list is a copy, so the given artifact's weapons stay as they were.
        if (name !== undefined && own < 0) own = weapons.push(name) - 1;
        known.set(index, own);
      }
      return own;
    };
    const weaponIdx = Array.from(view.weaponIdx!, indexOf);
    // The document's own `playerIdx` is replaced, since it counts in another player list. Encoding
    // also checks the order of ticks: runs of [5, 2, 6, 1] decode to 5, 6, 6, which throws and
    // gives null.
    const povTicks = encodePovTicks({ ...view, playerIdx, weaponIdx });
    return { ...artifact, weapons, povTicks, povTicksChecked: true };
  } catch {
    return null;
  }
}

/** Whether the artifact was written anew, with the view that lies at `ticksPath`. */
export async function writeArtifactWithPovTicks(
  artifact: Artifact,
  { ticksPath, povSteamId, outPath }: { ticksPath: string; povSteamId: string; outPath: string },
): Promise<boolean> {
  let document: unknown;
  try {
    if (statSync(ticksPath).size > largestFileBytes) return false;
    // Unpacking past the limit throws, which ends in false like a damaged file does.
    const json = gunzipSync(readFileSync(ticksPath), { maxOutputLength: largestTextBytes });
    document = JSON.parse(json.toString());
  } catch {
    return false;
  }
  const merged = mergePovTicks(artifact, document, povSteamId);
  if (!merged) return false;
  const povTicksBase = replayIdentity(artifact);
  await writeArtifact(outPath, { ...merged, ...(povTicksBase && { povTicksBase }) });
  return true;
}

/** Stays the same when a player's own view is added: what was measured in the match still holds. */
export function replayIdentity(artifact: Artifact): string | null {
  const { povTicksBase, version, mapName, players, rounds, kills, ticks, fightTicks } = artifact;
  // An artifact that was merged before hands on its stored identity, even if the facts below would
  // hash differently by now.
  if (povTicksBase) return povTicksBase;
  if (rounds.length === 0) return null;
  const facts = [version, mapName, players, rounds, kills, ticks.tick.length, fightTicks?.tick.length];
  return createHash('sha256').update(JSON.stringify(facts)).digest('hex').slice(0, 32);
}
