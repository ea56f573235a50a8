import { client } from '../../../app/rpc/procedures.ts';
import { type MapData, readMapData } from './read-map-data.ts';

const known = new Map<string, Promise<MapData>>();

/** Read once for the life of the window; a failed call is made again. */
export function mapData(map: string): Promise<MapData> {
  let data = known.get(map);
  if (!data) {
    data = client.maps.files.query({ map }).then((files) => readMapData(map, files));
    known.set(map, data);
    data.catch(() => known.delete(map));
  }
  return data;
}
