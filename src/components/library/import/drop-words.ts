/*
 * Words the drop hint in three steps: general words without a target, the match's label where the
 * target has one, else the team's name.
 */
import type { TeamDropTarget } from './team-drop-target.ts';

/** What would become of the files that are held over the window. */
export function dropWords(target: TeamDropTarget | undefined): { title: string; detail: string } {
  if (!target) {
    return {
      title: 'Drop demos, ZIPs or .tolvanex packages',
      detail: 'Demos link to matching recordings, or land in Imported with a 2D replay.',
    };
  }
  const { teamName, matchLabel } = target;
  // An empty label counts as none and gets the team's wording.
  return matchLabel
    ? {
        title: `Drop demo to sync to ${matchLabel}`,
        detail: `Parses once and syncs 2D/3D replay and POV overlays to everyone in ${teamName}.`,
      }
    : {
        title: `Drop demo to add to ${teamName}`,
        detail: 'Matches existing POVs automatically or creates a new team match synced to everyone.',
      };
}
