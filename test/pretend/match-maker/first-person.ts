/*
 * Draws a played match through one player's eyes into a buffer of red, green and blue bytes. The
 * constructor sorts the actions into shots, smokes and flashes once; `draw` then reads the tracks
 * at the given tick, so ticks may come in any order. The map has to be drawn first, since it fills
 * `depths`, against which people and smokes are checked; gun, crosshair and the white of a flash
 * go on top. `View` holds the projection that they share. `pixels` is written anew for each
 * picture, so whoever wants to keep one must copy it.
 */
import { type Ground, groundCell } from '../maps/ground.ts';
import { crouchedEyeHeight, eyeHeight, stepHeight } from './arena.ts';
import { type PlayedMatch, tickrate } from './played-match.ts';
import { roundAt, sideOfPlayer, watchedAt } from './sides-played.ts';

type Color = readonly [red: number, green: number, blue: number];

const sky: Color = [142, 170, 196];
const smoke: Color = [158, 162, 166];
const coats = { CT: [70, 112, 176], T: [190, 138, 62] } as const;
const skin: Color = [206, 164, 132];
const boots: Color = [44, 46, 52];
/** Half the width of the picture, at a distance of 1: the game's 90 degrees at 4:3. */
const reach = 1.33;
/** Things fade into the air on their way. */
const fogUnits = 5200;
const smokeSeconds = 18;
const smokeRadius = 140;

type Smoke = { x: number; y: number; z: number; from: number };

/** Draws what a player sees of a played match: walls, people, smoke. Enough to follow it, and quick. */
export class FirstPerson {
  readonly width: number;
  readonly height: number;
  /** Red, green and blue of each pixel. */
  readonly pixels: Buffer;
  /**
   * How far away the wall or ground in each pixel is, Infinity for the sky. Sprites compare with
   * it but don't write it.
   */
  private readonly depths: Float32Array;
  private readonly played: PlayedMatch;
  private readonly smokes: Smoke[];
  private readonly shots: { tick: number; player: number }[];
  private readonly blinds: { from: number; until: number; player: number }[];

  constructor(played: PlayedMatch, { width = 640, height = 360 } = {}) {
    this.width = width;
    this.height = height;
    this.pixels = Buffer.alloc(width * height * 3);
    this.depths = new Float32Array(width * height);
    this.played = played;
    const { actions } = played;
    this.shots = actions.filter((action) => action.kind === 'shot');
    this.smokes = actions.flatMap((action) => {
      if (action.kind !== 'throw' || action.grenade !== 'smokegrenade') return [];
      // The path holds a point per tick, so its length is the flight time: thrown at tick 100 with
      // 90 points, the smoke opens at 190, at the last point.
      return [{ ...action.path.at(-1)!, from: action.tick + action.path.length }];
    });
    this.blinds = actions.flatMap((action) =>
      action.kind === 'blind'
        ? [{ from: action.tick, until: action.tick + action.seconds * tickrate, player: action.victim }]
        : [],
    );
  }

  /** Puts the picture of a tick into `pixels`. */
  draw(tick: number, you = 0) {
    const watched = watchedAt(this.played, tick, you);
    const track = this.played.tracks[watched]!;
    // Tracks keep the duck in percent; 50 puts the eyes halfway between standing and crouched.
    const duck = track.duck[tick]! / 100;
    const eyes = track.z[tick]! + eyeHeight + (crouchedEyeHeight - eyeHeight) * duck;
    const view = new View(this, track.x[tick]!, track.y[tick]!, eyes, track.yaw[tick]!, track.pitch[tick]!);
    this.drawMap(view, track.z[tick]!);
    this.drawPeople(view, tick, watched);
    this.drawSmokes(view, tick);
    this.drawGun(tick, watched);
    const blind = this.blinds.find(({ from, until, player }) => player === watched && from <= tick && tick < until);
    // Fades evenly, from fully white at the start to half at half time. It comes last so that it
    // covers the gun and the crosshair too.
    if (blind) this.whiten((blind.until - tick) / (blind.until - blind.from));
  }

  /** Column by column, from the feet to the horizon, each cell hides what is lower behind it. */
  private drawMap(view: View, feet: number) {
    const { ground } = this.played.map;
    const { plan, columns, rows } = ground;
    const storey = storeyAt(ground, view, feet);
    const { z: heights, topZ, region, gate } = ground.storeys[storey]!;
    this.depths.fill(Infinity);
    // From here on, places are counted in cells. Rows grow as `y` falls, hence the turned signs
    // for `y`.
    const startX = (view.x - plan.left) / groundCell;
    const startY = (plan.top - view.y) / groundCell;
    for (let x = 0; x < this.width; x++) {
      const side = ((x + 0.5) / this.width) * 2 - 1;
      // The step is 1 long in the direction of the look, not along the ray. `passed` is therefore
      // a depth, which keeps straight walls straight and can be compared with the distance from
      // `placeOf`.
      const stepX = view.forwardX + view.forwardY * side * reach;
      const stepY = -(view.forwardY - view.forwardX * side * reach);
      let column = Math.floor(startX);
      let row = Math.floor(startY);
      const [dx, dy] = [Math.abs(1 / stepX), Math.abs(1 / stepY)];
      // Depth at which the ray first leaves its cell sideways. From 10.25 with a step of 0.5, `dx`
      // is 2 and the border comes after 0.75 * 2 = 1.5.
      let leavesX = (stepX > 0 ? column + 1 - startX : startX - column) * dx;
      let leavesY = (stepY > 0 ? row + 1 - startY : startY - row) * dy;
      // Everything from this row down is done. Cells come from near to far, so it only moves up,
      // and a farther cell can't paint over a nearer one.
      let bottom = this.height;
      // A little more than 0, as `rowOf` divides by the distance.
      let passed = 0.05;
      let crossedX = false;
      let before = feet;
      while (bottom > 0) {
        const at = row * columns + column;
        const height = column < 0 || row < 0 || column >= columns || row >= rows ? Number.NaN : heights[at]!;
        // Put as a negation so that NaN, which stands for a cell outside the map, counts as a wall
        // just like -Infinity. That ends the walk at the border at the latest.
        const isWall = !(height > -Infinity);
        const near = passed * groundCell;
        // First the upright front of the cell, at the border where the ray enters; a wall rises to
        // `topZ`.
        const top = view.rowOf((isWall ? topZ : height) - view.z, near);
        if (top < bottom) {
          const place = crossedX ? startY + stepY * passed : startX + stepX * passed;
          // Joints between stones give the eye something to hold on to.
          const stone = 0.94 + 0.06 * (Math.floor(place / 6) & 1);
          // Compared with the cell before, or with the feet at the start: what one can step onto
          // looks like ground, what is higher like a crate.
          const isStep = height - before <= stepHeight;
          const color = isWall ? wallColor : isStep ? groundColors[region[at]! % groundColors.length]! : crateColor;
          bottom = this.fillColumn(x, top, bottom, near, color, (isStep ? 0.8 : crossedX ? 0.8 : 0.64) * stone);
        }
        if (isWall) break;
        before = height;
        passed = Math.min(leavesX, leavesY);
        const far = passed * groundCell;
        // Then the flat top, up to the border where the ray leaves. For ground above the eyes this
        // row isn't above `bottom`, so its top stays unseen.
        const end = view.rowOf(height - view.z, far);
        if (end < bottom) {
          const tile = ((Math.floor(column / 6) + Math.floor(row / 6)) & 1) * 0.05;
          const color = gate[at] ? doorColor : groundColors[region[at]! % groundColors.length]!;
          bottom = this.fillColumn(x, end, bottom, far, color, 0.86 + tile);
        }
        // Noted before the borders move on, because the next front takes its shade and its joints
        // from the side that was crossed.
        crossedX = leavesX < leavesY;
        if (crossedX) {
          column += stepX > 0 ? 1 : -1;
          leavesX += dx;
        } else {
          row += stepY > 0 ? 1 : -1;
          leavesY += dy;
        }
      }
      if (bottom > 0) this.fillColumn(x, 0, bottom, Infinity, sky, 1);
    }
  }

  private drawPeople(view: View, tick: number, watched: number) {
    const { players, tracks } = this.played;
    const round = roundAt(this.played, tick)?.round;
    for (const i of players.keys()) {
      const { x, y, z, health, duck } = tracks[i]!;
      if (i === watched || !health[tick]) continue;
      const place = view.placeOf(x[tick]!, y[tick]!);
      // This also leaves out everyone behind the viewer, whose distance is negative.
      if (place.distance < 20) continue;
      const tall = 72 - 18 * (duck[tick]! / 100);
      const coat = coats[round === undefined ? players[i]!.knifeSide : sideOfPlayer(this.played, i, round)];
      const fires = this.shots.some((shot) => shot.player === i && shot.tick <= tick && tick < shot.tick + 4);
      this.drawSprite(place, view, z[tick]! + tall, tall, 17, (across, down) => {
        const aside = Math.abs(across);
        if (fires && aside < 0.25 && Math.abs(down - 0.3) < 0.06) return [255, 226, 140];
        // Three bands from the top: the head, the coat down to 0.56, and two legs with a gap that
        // widens towards the feet. Undefined lets the background show.
        if (down < 0.17) return Math.hypot(across * 1.4, (down - 0.09) * 7) < 0.62 ? skin : undefined;
        if (down < 0.56) return aside < 0.9 - Math.abs(down - 0.3) * 0.7 ? coat : undefined;
        return aside < 0.62 && aside > (down - 0.56) * 0.5 ? boots : undefined;
      });
    }
  }

  private drawSmokes(view: View, tick: number) {
    const present = this.smokes.filter(({ from }) => from <= tick && tick < from + smokeSeconds * tickrate);
    const placed = present.map((cloud) => ({ cloud, place: view.placeOf(cloud.x, cloud.y) }));
    // The farthest first, so that nearer clouds cover them; `depths` can't settle this, as sprites
    // leave no trace there.
    for (const { cloud, place } of placed.toSorted((a, b) => b.place.distance - a.place.distance)) {
      // Opens at a fifth of its size and is full after 0.8 seconds: a radius of 28 at first, 98
      // after half a second, then 140.
      const radius = smokeRadius * Math.min(1, (tick - cloud.from) / tickrate + 0.2);
      // From the inside there is nothing else to see.
      if (Math.hypot(cloud.x - view.x, cloud.y - view.y) < radius) this.whiten(0.9, smoke);
      else if (place.distance > 0) {
        this.drawSprite(place, view, cloud.z + radius * 1.4, radius * 2, radius, (across, down) =>
          Math.hypot(across, down * 2 - 1) < 1 ? smoke : undefined,
        );
      }
    }
  }

  /** `paint` answers the color at a place: across from -1 to 1, down from 0 to 1. */
  private drawSprite(
    { aside, distance }: Place,
    view: View,
    top: number,
    tall: number,
    halfWidth: number,
    paint: (across: number, down: number) => Color | undefined,
  ) {
    // Dividing by `reach` makes the edges of the picture -1 and 1: something 133 aside at a
    // distance of 100 has its middle on the right edge.
    const middle = (aside / distance / reach + 1) * (this.width / 2);
    const half = (halfWidth / distance / reach) * (this.width / 2);
    const [head, feet] = [view.rowOf(top - view.z, distance), view.rowOf(top - tall - view.z, distance)];
    // Only the loops are cut to the picture. The shares given to `paint` still come from the full
    // size, so a figure half outside isn't squeezed.
    for (let y = Math.max(0, Math.ceil(head)); y < Math.min(this.height, feet); y++) {
      for (let x = Math.max(0, Math.ceil(middle - half)); x < Math.min(this.width, middle + half); x++) {
        const at = y * this.width + x;
        if (this.depths[at]! < distance) continue;
        const color = paint((x - middle) / half, (y - head) / (feet - head));
        if (color) this.paint(at, color, 1, distance);
      }
    }
  }

  /** One's own gun, which jumps with each shot, and the crosshair. */
  private drawGun(tick: number, watched: number) {
    const { width, height } = this;
    // Takes the latest shot, provided that `actions` are in order of their ticks.
    const shot = this.shots.findLast((each) => each.player === watched && each.tick <= tick);
    const kick = shot ? Math.max(0, 1 - (tick - shot.tick) / 8) : 0;
    const top = height * (0.74 - 0.03 * kick);
    for (let y = Math.ceil(top); y < height; y++) {
      const down = (y - top) / (height - top);
      const left = width * (0.6 + 0.1 * down);
      const right = width * (0.625 + 0.22 * down);
      for (let x = Math.ceil(left); x < right; x++) this.paint(y * width + x, boots, 0.7 + (x - left) / width, 0);
    }
    // True for the tick of the shot and the three after it, as long as others see the muzzle light
    // up in `drawPeople`.
    if (kick > 0.6) {
      for (let i = -6; i <= 6; i++)
        for (let j = -6; j <= 6; j++) {
          const at = Math.round(top + j) * width + Math.round(width * 0.61) + i;
          if (Math.hypot(i, j) < 6.5) this.paint(at, [255, 232, 150], 1, 0);
        }
    }
    const middle = (height >> 1) * width + (width >> 1);
    // Starts at 3 to leave the very middle free.
    for (const i of [-6, -5, -4, -3, 3, 4, 5, 6]) {
      this.paint(middle + i, [90, 255, 120], 1, 0);
      this.paint(middle + i * width, [90, 255, 120], 1, 0);
    }
  }

  /** Fills down to `bottom` and answers the new one. */
  private fillColumn(x: number, top: number, bottom: number, distance: number, color: Color, light: number) {
    const first = Math.max(0, Math.ceil(top));
    for (let y = first; y < bottom; y++) {
      const at = y * this.width + x;
      this.depths[at] = distance;
      this.paint(at, color, light, distance);
    }
    // The smaller of the two, so that a surface hidden below `bottom` can't move it down again.
    // Once a column reaches the top, this is 0 and ends the walk in `drawMap`.
    return Math.min(first, bottom);
  }

  private paint(at: number, [red, green, blue]: Color, light: number, distance: number) {
    // The air takes half of the color at 2600 units and at most three quarters, so far things stay
    // visible. Infinity is the sky itself and stays as it is.
    const air = distance === Infinity ? 0 : Math.min(0.75, distance / fogUnits);
    const { pixels } = this;
    // A Buffer cuts off fractions and wraps past 255, so color times light must not go beyond
    // that.
    pixels[at * 3] = red * light * (1 - air) + sky[0] * air;
    pixels[at * 3 + 1] = green * light * (1 - air) + sky[1] * air;
    pixels[at * 3 + 2] = blue * light * (1 - air) + sky[2] * air;
  }

  /**
   * Mixes the whole picture towards one color, white unless told otherwise; standing inside a
   * smoke uses its grey.
   */
  private whiten(share: number, [red, green, blue]: Color = [255, 255, 255]) {
    const { pixels } = this;
    for (let i = 0; i < pixels.length; i += 3) {
      pixels[i] = pixels[i]! * (1 - share) + red * share;
      pixels[i + 1] = pixels[i + 1]! * (1 - share) + green * share;
      pixels[i + 2] = pixels[i + 2]! * (1 - share) + blue * share;
    }
  }
}

const wallColor: Color = [196, 178, 148];
const crateColor: Color = [150, 122, 90];
const doorColor: Color = [122, 84, 52];
/** Each region of a map has its ground, so that one knows one's way. */
const groundColors: readonly Color[] = [
  [186, 166, 134],
  [172, 160, 140],
  [178, 152, 118],
  [164, 158, 146],
  [190, 172, 146],
];

/** Relative to the one who looks. */
type Place = { aside: number; distance: number };

/**
 * The camera of one picture. Pitch only shifts the horizon and doesn't tilt anything, so upright
 * things stay upright and `drawMap` needs just one ray for each column.
 */
class View {
  readonly forwardX: number;
  readonly forwardY: number;
  readonly x: number;
  readonly y: number;
  readonly z: number;
  private readonly horizon: number;
  private readonly scale: number;

  constructor({ width, height }: FirstPerson, x: number, y: number, z: number, yaw: number, pitch: number) {
    this.x = x;
    this.y = y;
    this.z = z;
    this.forwardX = Math.cos((yaw * Math.PI) / 180);
    this.forwardY = Math.sin((yaw * Math.PI) / 180);
    this.scale = width / 2 / reach;
    // A positive pitch looks down and moves the horizon up. At 640 by 360 the scale is about 241,
    // so 10 degrees lift it by some 42 rows, from 180 to 138.
    this.horizon = height / 2 - Math.tan((pitch * Math.PI) / 180) * this.scale;
  }

  /** The row of the picture where a height above the eyes is seen at a distance. */
  rowOf(height: number, distance: number) {
    return this.horizon - (height / distance) * this.scale;
  }

  placeOf(x: number, y: number): Place {
    const [dx, dy] = [x - this.x, y - this.y];
    // Positive `aside` is to the right: looking along `x`, a point with a `y` lower by 50 has an
    // `aside` of 50.
    return { aside: dx * this.forwardY - dy * this.forwardX, distance: dx * this.forwardX + dy * this.forwardY };
  }
}

/** The highest storey whose ground the feet can stand on. */
function storeyAt({ plan, columns, storeys }: Ground, { x, y }: View, feet: number) {
  // Counts on storeys being listed from low to high. When none fits, the -1 of the search becomes
  // 0, the lowest.
  const at = Math.floor((plan.top - y) / groundCell) * columns + Math.floor((x - plan.left) / groundCell);
  return Math.max(
    0,
    storeys.findLastIndex(({ z }) => z[at]! <= feet + stepHeight),
  );
}
