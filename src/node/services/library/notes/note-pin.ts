import { z } from 'zod';
import type { NotePin } from '../../../../shared/records/note.ts';

const maxStrokes = 64;
/** Over all strokes of a pin. */
const maxPoints = 16_384;

const fraction = z.number().min(0).max(1);
const color = z.string().regex(/^#[0-9a-f]{6}$/i);
const isEven = ({ length }: unknown[]) => length % 2 === 0;

const notePin = z
  .object({
    x: fraction,
    y: fraction,
    tick: z.int().min(0),
    strokes: z.array(z.object({ color, points: z.array(fraction).min(2).max(1024).refine(isEven) })).max(maxStrokes),
    timing: z.array(z.number().min(0).max(600_000)),
  })
  .refine(({ strokes, timing }) => timing.length === 2 * strokes.length)
  .refine(({ strokes }) => strokes.reduce((sum, { points }) => sum + points.length, 0) <= maxPoints);

/** Pins come from the window, and from team mates. */
export const validateNotePin = (pin: unknown): pin is NotePin => notePin.safeParse(pin).success;

/** A drawing may run over the picture's edge. */
export const noteDrawing = z
  .array(z.object({ color, points: z.array(z.number().min(-0.5).max(1.5)).min(2).refine(isEven) }))
  .max(maxStrokes);
