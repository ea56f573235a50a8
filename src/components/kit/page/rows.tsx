/*
 * Shows the denser parts of the kit with enough data to strain them: row looks, a tree of 5,000
 * matches, a list of 20,000 lines, settings, folds and figures. The tree is the one sample with
 * real logic. `Matches` keeps the full node list in state, passes `Tree` a filtered copy, and
 * applies drops to the full list, which then flows back through the filter. Everything lives in
 * component state, and several actions also leave a line in the page's report list.
 */
import {
  CaretRightIcon,
  CheckIcon,
  FilmStripIcon,
  FolderSimpleIcon,
  LockSimpleIcon,
  TrashIcon,
} from '@phosphor-icons/react';
import { useCallback, useMemo, useState } from 'react';
import { Button } from '../button.tsx';
import { Choice } from '../choice.tsx';
import { ConfirmButton } from '../confirm-button.tsx';
import { Figure } from '../figure.tsx';
import { Fold } from '../fold.tsx';
import { Glyph } from '../glyph.tsx';
import { Count } from '../marks.tsx';
import { MenuItem } from '../menu-items.tsx';
import { ContextMenu, Menu } from '../menu.tsx';
import { Switch } from '../on-off.tsx';
import { OverRecording } from '../over-recording.tsx';
import { PathField } from '../path-field.tsx';
import { Bar } from '../page-states.tsx';
import { RadioList } from '../radio-list.tsx';
import { rowClass, type RowState } from '../row-look.ts';
import { SearchField } from '../search-field.tsx';
import { SettingRow } from '../setting-row.tsx';
import { Slider } from '../slider.tsx';
import { Steady } from '../steady.tsx';
import { RowButton, RowButtons } from '../tree/row-buttons.tsx';
import { placeNode } from '../tree/tree-drop.ts';
import type { TreeNode } from '../tree/tree-rows.ts';
import { newTreeView } from '../tree/tree-view.ts';
import { Tree } from '../tree/tree.tsx';
import { VirtualList } from '../virtual-list.tsx';
import { report, says } from './reports.tsx';
import { Box, Sheet } from './sheet.tsx';

/**
 * Hover has the same empty state as Rest, since hovering is not a `RowState`. `Rows` recognises
 * the entry by its name and sets `data-show` on it, so renaming it here alone would lose the
 * effect.
 */
const rowStates: [string, RowState][] = [
  ['Rest', {}],
  ['Hover', {}],
  ['Selected', { selected: true }],
  ['Keyboard cursor', { cursor: true }],
  ['Playing now', { current: true }],
  ['Drop here', { drop: true }],
];

/**
 * The last two rows are written out by hand: one that is off, and one made of bars in place of
 * content. Both repeat the `h-7` of the others, so all rows keep one height.
 */
const Rows = () => (
  <div className="-mx-3">
    {rowStates.map(([name, state]) => (
      <div key={name} className={`h-7 ${rowClass(state)}`} data-show={name === 'Hover' ? 'hover' : undefined}>
        <Glyph icon={CaretRightIcon} size={12} />
        <span className="flex-1">{name}</span>
        <Count>31</Count>
      </div>
    ))}
    <div className={`h-7 ${rowClass({ off: true })}`}>
      <Glyph icon={LockSimpleIcon} size={12} />
      Not shared with Marek
    </div>
    <div className="flex h-7 items-center gap-2 px-3">
      <Bar width={12} height={12} />
      <Bar width="46%" />
      <span className="flex-1" />
      <Bar width={24} />
    </div>
  </div>
);

type MatchNode = TreeNode & { text: string };

/**
 * `droppable` is what tells a folder from a match throughout the tree sample: the search filter,
 * the row buttons and the drag preview's icon all go by it. Leaving out `parent` puts the folder
 * at the top level.
 */
const folder = (id: string, text: string, parent = ''): MatchNode => ({ id, text, parent, droppable: true });
const mapNames = ['Mirage', 'Nuke', 'Ancient', 'Inferno', 'Dust 2', 'Overpass'];
/**
 * Names repeat every six entries and parents every five, so each of the five places gets 1,000
 * matches and the `coach` folder starts empty. Ids count from 0 but titles from 1: index 5 becomes
 * `match-5`, titled Overpass 6, in `premier`. That is the row `Matches` starts with as current.
 */
const firstNodes: MatchNode[] = [
  folder('season', 'Season 3'),
  folder('premier', 'Premier', 'season'),
  folder('faceit', 'Faceit', 'season'),
  folder('scrims', 'Scrimmages'),
  folder('coach', 'From Marek'),
  ...Array.from({ length: 5000 }, (_, index) => ({
    id: `match-${index}`,
    text: `${mapNames[index % mapNames.length]} ${index + 1}`,
    parent: ['premier', 'faceit', 'scrims', 'season', ''][index % 5] ?? '',
    droppable: false,
  })),
];

/**
 * Climbs from `id` through its parents until it meets `folderId` or runs out, so a node also
 * counts as below itself. For `premier` and `season` the first step moves up to `season` and the
 * answer is true. An unknown id has no parent and ends the climb. A loop among the parents would
 * make it run for ever, and `canDrop` refuses the moves that would create one.
 */
const isBelow = (nodes: readonly MatchNode[], id: string, folderId: string) => {
  for (let at = id; at; at = nodes.find((node) => node.id === at)?.parent ?? '') if (at === folderId) return true;
  return false;
};

function Matches() {
  const [query, setQuery] = useState('');
  const [nodes, setNodes] = useState(firstNodes);
  // Passed as a function so that the view is built on the first render only.
  const [view, setView] = useState(() => newTreeView(['season', 'premier']));
  const [current, setCurrent] = useState('match-5');
  // Folders stay in whatever the query, so a match that is found still has its parents in the
  // list. Case is ignored, and an empty query keeps every node. The memo spares filtering 5,000
  // nodes again when only the view or the current row changes.
  const shown = useMemo(
    () => nodes.filter((node) => node.droppable || node.text.toLowerCase().includes(query.toLowerCase())),
    [nodes, query],
  );
  // The empty dependency list keeps this function the same between renders. That holds only while
  // it reads nothing but `node`; any state used inside would have to be listed, or rows would show
  // old values.
  const row = useCallback(
    (node: MatchNode) => (
      <>
        <span className="min-w-0 flex-1 truncate">{node.text}</span>
        {!node.droppable && (
          <RowButtons>
            <RowButton icon={CheckIcon} label="Keep" chord="1" />
            <RowButton icon={TrashIcon} label="Delete" chord="2" />
          </RowButtons>
        )}
      </>
    ),
    [],
  );
  return (
    <div className="flex h-84 flex-col border border-border">
      <SearchField label="Search matches" chord="/" value={query} onChange={setQuery} className="p-2" />
      <ContextMenu
        className="min-h-0 flex-1"
        menu={(target) => {
          // The click may land on a span or icon inside a row, so this climbs to the nearest
          // element that carries a row id. Outside any row the id is undefined, no node is found,
          // and the function returns undefined instead of an item.
          const id = target.closest<HTMLElement>('[data-row-id]')?.dataset.rowId;
          const node = nodes.find((one) => one.id === id);
          return node && <MenuItem onSelect={() => setCurrent(node.id)}>{`Open ${node.text}`}</MenuItem>;
        }}
      >
        <Tree
          label="Matches"
          className="h-full"
          nodes={shown}
          view={view}
          onView={setView}
          row={row}
          current={current}
          onOpen={({ id }) => setCurrent(id)}
          disabledReason={({ id }) => (id === 'coach' ? 'Only Marek changes this folder' : undefined)}
          aliases={{ j: 'ArrowDown', k: 'ArrowUp' }}
          drag={{
            // Refuses the `coach` folder as a target, and any folder that is the dragged node or
            // lies below it. Dragging `season` onto `premier` asks whether `premier` is below
            // `season`; it is, so the drop is not allowed.
            canDrop: (node, parent) => parent !== 'coach' && !isBelow(nodes, parent, node.id),
            onDrop({ ids, place }) {
              // Each dragged id is placed in the list that the previous step returned, so a drop
              // of several rows becomes one state change. It has to start from `nodes` and not
              // from `shown`, or the matches hidden by the search would be lost.
              setNodes(ids.reduce((list, id) => placeNode(list, id, place), nodes));
              // `place.parent` is an id, so the line reads like "Moved 3 to premier", with the
              // folder's id and not its title.
              report(`Moved ${ids.length} to ${place.parent || 'the top level'}`);
            },
          }}
          dragPreview={(node, count) => (
            <span className="flex items-center gap-2 rounded-sm bg-accent px-2 py-1 text-accent-foreground">
              <Glyph icon={node.droppable ? FolderSimpleIcon : FilmStripIcon} />
              {node.text}
              {count > 1 && <b className="rounded-pill bg-primary px-1.5 text-primary-foreground">{count}</b>}
            </span>
          )}
        />
      </ContextMenu>
    </div>
  );
}

/**
 * Built once when the module loads. The number makes each text unique, which is why the list can
 * use the line itself as its key.
 */
const lines = Array.from({ length: 20_000 }, (_, index) => `Line ${index + 1}`);

/**
 * `String.raw` keeps the backslashes of the Windows path, which a normal string would take as
 * escapes. A saved path is only reported, while the slider, switch and mode write to state. The
 * slider's starting 250 lies on one of its steps: 20 plus 23 times 10. The `problem` text is
 * constant, so it stays whichever way the switch is turned.
 */
function Settings() {
  const [on, setOn] = useState(true);
  const [limit, setLimit] = useState(250);
  const [mode, setMode] = useState('dark');
  return (
    <div>
      <SettingRow name="Library folder" description="Match videos, notes and replays are kept here.">
        <PathField
          path={String.raw`D:\Recordings\Counter-Strike\Tolvanex\Matches`}
          onCommit={(path) => report(`Saved ${path}`)}
          className="flex-1"
        />
        <Button>Change</Button>
      </SettingRow>
      <SettingRow
        name="Library size limit"
        description="Counts your match videos and kept demos. When full, your oldest unprotected matches shrink to 2D and audio first."
      >
        <Slider strong value={limit} min={20} max={560} step={10} format={(gb) => `${gb} GB`} onCommit={setLimit} />
      </SettingRow>
      <SettingRow
        name="Start with Windows"
        description="Tolvanex waits in the tray and saves your next match."
        problem="Windows didn’t take the change. Try switching it again."
      >
        <Switch on={on} onChange={setOn} />
      </SettingRow>
      <SettingRow name="Mode">
        <Choice
          value={mode}
          onChange={setMode}
          options={[
            { value: 'dark', label: 'Dark' },
            { value: 'light', label: 'Light' },
          ]}
        />
      </SettingRow>
      <SettingRow name="Downloaded pro matches" description="12 matches, 3.9 GB. Your notes on them stay.">
        <ConfirmButton confirm="Remove 12 matches" onConfirm={says('Removed the pro matches')}>
          Remove all
        </ConfirmButton>
      </SettingRow>
    </div>
  );
}

/**
 * `open` feeds both `aria-expanded` and the fold, so what a screen reader announces agrees with
 * what is shown.
 */
function More() {
  const [open, setOpen] = useState(true);
  const [reason, setReason] = useState('late');
  const words = ['Keep', 'Keeping', 'Kept'];
  // An index into `words` that wraps round with each press: 0, 1, 2, then (2 + 1) % 3 is 0 again.
  // `Steady` is given all three words as well as the current one.
  const [word, setWord] = useState(0);
  return (
    <div className="grid justify-items-start gap-3">
      <Button onClick={() => setWord((word + 1) % words.length)}>
        <Steady among={words} align="center">
          {words[word] ?? ''}
        </Steady>
      </Button>
      <Button look="quiet" aria-expanded={open} onClick={() => setOpen(!open)}>
        What went wrong
      </Button>
      <Fold open={open}>
        <RadioList
          label="What went wrong"
          value={reason}
          onChange={setReason}
          options={[
            { value: 'late', label: 'Too late', hint: 'The smoke was already out' },
            { value: 'alone', label: 'Alone' },
            { value: 'flash', label: 'Flashed', disabledReason: 'Nobody threw a flash' },
          ]}
        />
      </Fold>
    </div>
  );
}

/**
 * The button and its menu are both written inside `OverRecording`, so the sample covers the menu
 * as well as its trigger.
 */
const Island = () => (
  <OverRecording className="grid h-20 place-items-center bg-board-bg">
    <Menu trigger={<Button>Over a recording</Button>}>
      <MenuItem onSelect={says('Chosen over a recording')}>Dark in light mode too</MenuItem>
    </Menu>
  </OverRecording>
);

/**
 * The list's `heightOf` and the row's `h-7` state the same height twice, 28 pixels at Tailwind's
 * default scale, and must change together or the rows would no longer sit where the list reckons
 * them. The first four boxes fill the top row; folds, the recording sample and the wide figures
 * box fill the second as 1 + 1 + 2 columns.
 */
export const RowsAndSettings = () => (
  <Sheet label="Rows, trees and settings" columns="260px 292px 180px minmax(0, 1fr)">
    <Box title="Rows">
      <Rows />
    </Box>
    <Box title="Tree of 5,000">
      <Matches />
    </Box>
    <Box title="List of 20,000">
      <VirtualList
        label="Lines"
        className="h-84 border border-border"
        items={lines}
        keyOf={(line) => line}
        heightOf={() => 28}
        row={(line) => <div className={`h-7 ${rowClass()}`}>{line}</div>}
      />
    </Box>
    <Box title="Settings">
      <Settings />
    </Box>
    <Box title="Folds and long choices">
      <More />
    </Box>
    <Box title="Over a recording">
      <Island />
    </Box>
    <Box title="Figures" wide>
      <div className="grid grid-cols-4 gap-6">
        <Figure label="Time to damage" value="412" unit="ms">
          <span className="text-good-ink">18 ms faster</span>
        </Figure>
        <Figure label="Crosshair error" value="4.1" unit="°">
          Leetify 4.4°
        </Figure>
        <Figure label="Rating a round" value="+4.1">
          22 rounds
        </Figure>
        <Figure label="Opening duels" value="5–3">
          63%
        </Figure>
      </div>
    </Box>
  </Sheet>
);
