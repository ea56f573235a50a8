/*
 * Changes the library's folder tree and the rules that hang on it. Apart from `setProtected`, the
 * procedures pass a function to `ctx.library.tree.change`, which hands it the stored lists and
 * takes back the new ones. The functions from tree-edits compute those lists, so the resolvers
 * hold little logic of their own. What `change` answers goes back to the window, with the folder
 * added where one was made or found.
 */
import { z } from 'zod';
import {
  addFolder,
  addFolderPath,
  type FoundFolder,
  placeNodes,
  removeFolder,
} from '../../shared/library/tree-edits.ts';
import { procedure, router } from './trpc.ts';

const ids = z.array(z.string());
/**
 * Trimmed before it is measured: three spaces become an empty text and are refused, and blanks at
 * the ends don't count towards the 200.
 */
const name = z.string().trim().min(1).max(200);

/**
 * Changes to folders, filing rules and protection, each applied to what is stored at that moment. Results reach the
 * window with its settings.
 */
export const libraryRouter = router({
  moveNodes: procedure
    .input(
      z.object({
        parent: z.string(),
        moved: ids,
        order: z.array(z.object({ id: z.string(), text: z.string(), path: z.string().optional() })),
      }),
    )
    .mutation(({ ctx, input }) =>
      ctx.library.tree.change((lists) => ({ ...lists, videoTree: placeNodes(lists.videoTree, input) })),
    ),
  createFolder: procedure.input(z.object({ parent: z.string(), text: name })).mutation(async ({ ctx, input }) => {
    // The new folder's id is known only inside the callback, so it is carried out through this
    // variable.
    let folderId = '';
    const outcome = await ctx.library.tree.change((before) => {
      const made = addFolder(before, input);
      folderId = made.folderId;
      return made.lists;
    });
    // Read after the await, when the callback has had its turn.
    return { ...outcome, folderId };
  }),
  /** Reuses folders by name, whatever its case. */
  ensureFolderPath: procedure
    .input(z.object({ parent: z.string().default(''), path: z.string(), atEnd: z.boolean().optional() }))
    .mutation(async ({ ctx, input }) => {
      // Stays null unless the callback sets it.
      let found: FoundFolder | null = null;
      const outcome = await ctx.library.tree.change((before) => {
        const made = addFolderPath(before, input);
        found = made.found;
        return made.lists;
      });
      // The cast is needed because TypeScript doesn't follow assignments made in a callback and
      // would take `found` for null here.
      return { ...outcome, found: found as FoundFolder | null };
    }),
  renameFolder: procedure.input(z.object({ folderId: z.string(), text: name })).mutation(({ ctx, input }) =>
    ctx.library.tree.change((lists) => ({
      ...lists,
      videoTree: lists.videoTree.map((node) =>
        node.droppable && node.id === input.folderId ? { ...node, text: input.text } : node,
      ),
    })),
  ),
  /** What lies in it moves up. */
  deleteFolder: procedure
    .input(z.object({ folderId: z.string() }))
    .mutation(({ ctx, input }) => ctx.library.tree.change((lists) => removeFolder(lists, input.folderId))),
  setProtected: procedure
    .input(z.object({ videoPaths: ids.optional(), folderIds: ids.optional(), on: z.boolean() }))
    .mutation(({ ctx, input }) => ctx.library.setProtected(input)),
  /** New matches of this demo source go into the folder; null ends the rule. */
  setFilingRule: procedure
    .input(z.object({ source: z.enum(['valve', 'faceit', 'manual']), folderId: z.string().nullable() }))
    .mutation(({ ctx, input: { source, folderId } }) =>
      ctx.library.tree.change((lists) => {
        // The source's old rule is left out first, so null removes the key instead of storing a
        // null. From `{ valve: 'a', faceit: 'b' }`, valve with null gives `{ faceit: 'b' }`.
        const { [source]: _former, ...others } = lists.autoFileRules;
        return { ...lists, autoFileRules: folderId === null ? others : { ...others, [source]: folderId } };
      }),
    ),
});
