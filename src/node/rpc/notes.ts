/*
 * Checks what the window sends about review notes and passes it to `ctx.library.notes`. The
 * schemas build on one another: a match is named by its `videoSrc`, a note adds `createdAt` and
 * perhaps an id, and a reply adds `replyId`. Reading the whole library takes another path:
 * `followState` reads the lists again after each `notesListed`, and `followList` turns them into
 * one full list and then updates.
 */
import { z } from 'zod';
import { latestMatchFirst } from '../../shared/library/list-updates.ts';
import type { NoteSnapshot } from '../../shared/records/note.ts';
import { noteDrawing } from '../services/library/notes/note-pin.ts';
import { fileBytes } from './inputs.ts';
import { followList } from './follow-list.ts';
import { followState } from './follow.ts';
import { procedure, router } from './trpc.ts';

const vector = z.looseObject({ x: z.number(), y: z.number(), z: z.number() });
/**
 * A plain shape and not a schema, so that it can be spread into each kind below.
 */
const moment = { map: z.string(), round: z.number(), tick: z.number() };
/**
 * `kind` decides what else is required: positions need `players`, utility needs `landing`, and a
 * frame needs no more than the moment itself.
 */
const knownMoment = z.discriminatedUnion('kind', [
  z.looseObject({ kind: z.literal('positions'), players: z.array(vector), ...moment }),
  z.looseObject({ kind: z.literal('utility'), landing: vector, ...moment }),
  z.looseObject({ kind: z.literal('frame'), ...moment }),
]);
/**
 * The schema above serves only as a test here. The value goes on just as it came, typed as
 * `NoteSnapshot`, and a failure gives this one message instead of the schema's own.
 */
const snapshot = z.custom<NoteSnapshot>((value) => knownMoment.safeParse(value).success, 'a moment of a match');

/**
 * An empty text passes; only the length is limited.
 */
const content = z.string().max(100_000);
const match = z.object({ videoSrc: z.string() });
/**
 * Names an existing note, for changing or deleting it or replying to it. A new note in `save`
 * extends `match` instead and has no `createdAt` to give.
 */
const note = match.extend({ createdAt: z.number(), id: z.string().optional() });
const reply = note.extend({ replyId: z.string() });

/** The review notes of the matches. Each change answers whether it was stored. */
export const notesRouter = router({
  /** The notes of all matches: the window reads them through `useLibraryNotes`. */
  list: procedure.subscription((call) =>
    followList(
      followState(call, 'notesListed', () => call.ctx.library.lists.followNotes()),
      latestMatchFirst,
    ),
  ),
  getOnce: procedure.input(match).query(({ ctx, input }) => ctx.library.notes.getOnce(input.videoSrc)),
  save: procedure
    .input(
      match.extend({
        id: z.uuid().optional(),
        timestamp: z.number().min(0),
        content,
        snapshot: snapshot.optional(),
        image: fileBytes.optional(),
        /** Only beside an image. */
        thumb: fileBytes.optional(),
        drawing: noteDrawing.optional(),
        pin: z.unknown().optional(),
        review: z.object({ id: z.string(), label: z.string() }).optional(),
      }),
    )
    .mutation(({ ctx, input }) => ctx.library.notes.save(input)),
  saveEyes: procedure
    .input(
      match.extend({ createdAt: z.number(), image: fileBytes, aim: fileBytes.optional(), bake: z.string().optional() }),
    )
    .mutation(({ ctx, input }) => ctx.library.notes.saveEyes(input, input)),
  update: procedure
    .input(note.extend({ content, drawing: noteDrawing.optional() }))
    .mutation(({ ctx, input }) => ctx.library.notes.update(input, input)),
  delete: procedure.input(note).mutation(({ ctx, input }) => ctx.library.notes.delete(input)),
  addReply: procedure
    .input(note.extend({ content, replyId: z.uuid().optional() }))
    .mutation(({ ctx, input }) => ctx.library.notes.addReply(input, input.content, input.replyId)),
  updateReply: procedure
    .input(reply.extend({ content }))
    .mutation(({ ctx, input }) => ctx.library.notes.updateReply(input, input.replyId, input.content)),
  deleteReply: procedure.input(reply).mutation(({ ctx, input }) => ctx.library.notes.deleteReply(input, input.replyId)),
});
