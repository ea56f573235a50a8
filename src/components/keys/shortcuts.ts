/**
 * Holds the actions that can have a key, each with its group, its wording and its default chord,
 * and the groups in the order in which the editor shows them. The record of actions is the one
 * source: the id type and the runtime list of ids both follow from its keys, so a new entry
 * reaches both by itself. A last list leaves out the actions named in `unanswered`.
 */
export const shortcutGroups = [
  { id: 'playback', title: 'Playback' },
  { id: 'jump', title: 'Jump to' },
  { id: 'views', title: 'Views' },
  { id: 'notesClips', title: 'Notes and clips' },
  { id: 'board', title: '2D replay', hint: 'in the 2D replay' },
  { id: 'utility', title: 'Utility', hint: 'in the 2D replay, toggle works on POV too' },
  { id: 'view3d', title: '3D replay', hint: 'in the 3D view' },
  { id: 'drawing', title: 'Drawing', hint: 'while drawing' },
  { id: 'triage', title: 'New matches', hint: 'on an untriaged match' },
  { id: 'tactics', title: 'Tactics board', hint: 'on an open board, press again for Move' },
  { id: 'general', title: 'General' },
] as const;

/**
 * A union of the literal ids, which depends on `as const` above. Without it the ids would widen to
 * string and a mistyped group would compile.
 */
export type ShortcutGroupId = (typeof shortcutGroups)[number]['id'];

/**
 * `chord` must be spelt just as recording the press would spell it and must be free among the
 * defaults; keys.test.ts checks both. The question mark is therefore `?`, without naming Shift.
 */
type Shortcut = { group: ShortcutGroupId; does: string; chord: string };

/**
 * Wording and chord are both plain strings, so swapping them would still compile.
 */
const shortcut = (group: ShortcutGroupId, does: string, chord: string): Shortcut => ({ group, does, chord });

/** Every action that has a key, with the chord it has until the user changes it. */
export const shortcuts = {
  'playback.seekBack': shortcut('playback', 'Skip back', 'ArrowLeft'),
  'playback.seekForward': shortcut('playback', 'Skip forward', 'ArrowRight'),
  'playback.frameBack': shortcut('playback', 'One frame back', ','),
  'playback.frameForward': shortcut('playback', 'One frame forward', '.'),
  'playback.playPause': shortcut('playback', 'Play or pause', 'Space'),
  'playback.scoreboard': shortcut('playback', 'Show the scoreboard', 'Tab'),
  'playback.holdLine': shortcut('playback', 'Hold line', 'H'),
  'playback.swing': shortcut('playback', 'Swing check', 'Shift+H'),
  'playback.aimLayer': shortcut('playback', 'Next aim layer', 'D'),
  'playback.aimLayerPrev': shortcut('playback', 'Previous aim layer', 'Shift+D'),
  'playback.zoomRound': shortcut('playback', 'Zoom to this round', 'Z'),
  'jump.prevEvent': shortcut('jump', 'Previous event', 'Ctrl+ArrowLeft'),
  'jump.nextEvent': shortcut('jump', 'Next event', 'Ctrl+ArrowRight'),
  'jump.prevMoment': shortcut('jump', 'Previous moment', '['),
  'jump.nextMoment': shortcut('jump', 'Next moment', ']'),
  'view.toggleReplay': shortcut('views', 'Show or hide the replay', 'M'),
  'view.toggleMapMode': shortcut('views', 'Switch the map size', 'Shift+M'),
  'view.toggleSidebar': shortcut('views', 'Pin the match list', 'Ctrl+B'),
  'notes.newNote': shortcut('notesClips', 'New note', 'Ctrl+N'),
  'clip.editOrSave': shortcut('notesClips', 'Start or save a clip', 'C'),
  'board.compare': shortcut('board', 'Compare rounds', 'R'),
  'board.autoCamera': shortcut('board', 'Follow the action', 'A'),
  'utility.cycleScope': shortcut('utility', 'Round, spot or match', 'U'),
  'view3d.firstPerson': shortcut('view3d', 'Through their eyes', 'E'),
  'view3d.follow': shortcut('view3d', 'Follow a player', 'T'),
  'view3d.cleanView': shortcut('view3d', 'Clean view', 'X'),
  'draw.toggle': shortcut('drawing', 'Draw', 'B'),
  'draw.undo': shortcut('drawing', 'Undo the last stroke', 'Ctrl+Z'),
  'triage.keep': shortcut('triage', 'Keep', '1'),
  'triage.keepInFolder': shortcut('triage', 'Keep in a folder', 'F'),
  'triage.delete': shortcut('triage', 'Delete', '2'),
  'general.search': shortcut('general', 'Search matches', '/'),
  'general.help': shortcut('general', 'Keyboard shortcuts', '?'),
} satisfies Record<string, Shortcut>;

/**
 * `satisfies` checks the entries yet keeps the literal keys; an annotation as Record<string,
 * Shortcut> would make this plain string. Saved overrides are stored under these ids too, so a
 * renamed id no longer finds the user's entry.
 */
export type ActionId = keyof typeof shortcuts;

/**
 * Object.keys returns string[], hence the cast. The order is that of the record, and the editor's
 * rows follow it within each group.
 */
export const actionIds = Object.keys(shortcuts) as ActionId[];

/** No screen answers these yet, so the settings leave them out. A new screen strikes its own off. */
const unanswered = new Set<ActionId>([
  'playback.scoreboard',
  'playback.holdLine',
  'playback.swing',
  'playback.aimLayer',
  'playback.aimLayerPrev',
  'playback.zoomRound',
  'jump.prevMoment',
  'jump.nextMoment',
  'clip.editOrSave',
  'board.compare',
  'utility.cycleScope',
  'view3d.firstPerson',
  'view3d.follow',
  'view3d.cleanView',
]);
/**
 * The actions left out here remain in `actionIds` and in the binding table, where
 * `playback.holdLine` still has its H.
 */
export const answeredActionIds = actionIds.filter((id) => !unanswered.has(id));
