/*
 * Two hooks supply the board: one loads a map's data and holds its radar pictures while the map is
 * in use, the other pairs the match info with a store that queries single rounds. Both start
 * afresh when their map or video changes.
 */
import { useEffect, useMemo, useState } from 'react';
import type { DemoSnapshot } from '../../../shared/records/demo-snapshot.ts';
import { client } from '../../app/rpc/procedures.ts';
import { useMatchInfo } from '../use-match-facts.ts';
import { mapData } from './ground/map-data.ts';
import { radarBitmap, retainRadarBitmap } from './ground/radar-cache.ts';
import type { MapData } from './ground/read-map-data.ts';
import { RoundStore } from './round-data.ts';

/** A map's files with its radar pictures decoded; undefined until they are. */
export function useMapData(map: string | undefined): MapData | undefined {
  const [found, setFound] = useState<{ map: string; data: MapData }>();
  useEffect(() => {
    if (!map) return;
    let isGone = false;
    let release = () => {};
    const read = async () => {
      const data = await mapData(map);
      const radars = data.radars.filter((address) => address !== undefined);
      // The map may have changed during the read; its cleanup has already run, so anything held
      // now would never be released.
      if (isGone) return;
      const releases = radars.map(retainRadarBitmap);
      // Replaces the empty release, so a cleanup during decoding already lets go of the pictures.
      release = () => releases.forEach((each) => each());
      await Promise.all(radars.map(radarBitmap));
      if (!isGone) setFound({ map, data });
    };
    read().catch((error: unknown) => console.warn(`${map} has no picture:`, error));
    return () => {
      isGone = true;
      release();
    };
  }, [map]);
  // After a change of map the state still holds the earlier one until the new pictures are
  // decoded.
  return found?.map === map ? found?.data : undefined;
}

/** The match's table of rounds, and its rounds as they are asked for. */
export function useRounds(videoPath: string, snapshot: DemoSnapshot | undefined, wake: () => void) {
  const { data: info, isError } = useMatchInfo(videoPath, snapshot);
  // A new wake function makes a new, empty store, so callers should pass a stable one.
  const store = useMemo(
    () => new RoundStore((round) => client.demo.getRound.query({ videoPath, round, fights: false }), wake),
    [videoPath, wake],
  );
  return { info, store, isMissing: isError || info === null };
}
