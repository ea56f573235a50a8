export type RadarCalibration = {
  /** World coordinates of the radar picture's top left corner. */
  posX: number;
  posY: number;
  /** World units a radar pixel. */
  scale: number;
  /** One picture a floor, the main one first: `image` names it beside the nav file. */
  levels: readonly { image: string }[];
  /** The height that parts the two floors; null on maps with one. */
  splitZ: number | null;
};

export type RadarPoint = { x: number; y: number };

/** Width and height of every radar picture. */
export const radarSizePx = 1024;

const oneFloor = (map: string, posX: number, posY: number, scale: number): [string, RadarCalibration] => [
  map,
  { posX, posY, scale, levels: [{ image: map }], splitZ: null },
];

const twoFloors = (
  map: string,
  posX: number,
  posY: number,
  scale: number,
  splitZ: number,
): [string, RadarCalibration] => [
  map,
  { posX, posY, scale, levels: [{ image: map }, { image: `${map}_lower` }], splitZ },
];

const calibrations = new Map([
  oneFloor('de_ancient', -2953, 2164, 5),
  oneFloor('de_anubis', -2796, 3328, 5.22),
  oneFloor('de_cache', -2000, 3250, 5.5),
  oneFloor('de_cbble', -3615, 2712, 4.724792),
  oneFloor('de_dust2', -2476, 3239, 4.4),
  oneFloor('de_inferno', -2087, 3870, 4.9),
  oneFloor('de_mirage', -3230, 1713, 5),
  twoFloors('de_nuke', -3453, 2887, 7, -495),
  oneFloor('de_overpass', -4831, 1781, 5.2),
  twoFloors('de_train', -2308, 2078, 4.082077, -50),
  twoFloors('de_vertigo', -3168, 1762, 4, 11700),
]);

export const radarCalibrationOf = (map: string): RadarCalibration | undefined => calibrations.get(map);

type Projection = Pick<RadarCalibration, 'posX' | 'posY' | 'scale'>;

export const worldToRadar = ({ posX, posY, scale }: Projection, x: number, y: number): RadarPoint => ({
  x: (x - posX) / scale,
  y: (posY - y) / scale,
});

export const radarToWorld = ({ posX, posY, scale }: Projection, point: RadarPoint): RadarPoint => ({
  x: posX + point.x * scale,
  y: posY - point.y * scale,
});

/** 0 is the main floor, 1 the lower one. */
export const levelOfHeight = ({ splitZ }: Pick<RadarCalibration, 'splitZ'>, z: number): 0 | 1 =>
  splitZ !== null && z <= splitZ ? 1 : 0;
