/*
 * Lays out samples of menus, tips, dialogs, page states, notices, type sizes and a sortable table
 * on one sheet. Each interactive sample keeps its state in its own component, and `Floating` only
 * places them in boxes. Actions with no real effect here are wired to `says`, which returns a
 * handler that adds a line to the page's report list. The table is fed from constants, and `Maps`
 * works out the row order again on each render from its sort state.
 */
import {
  ArrowClockwiseIcon,
  DotsThreeIcon,
  ExportIcon,
  FolderSimpleIcon,
  PlayIcon,
  ShieldCheckIcon,
  TrashIcon,
} from '@phosphor-icons/react';
import { useState } from 'react';
import { Button, IconButton } from '../button.tsx';
import { Choice } from '../choice.tsx';
import { type Column, DataTable, type Sort } from '../data-table.tsx';
import { ConfirmDialog, Dialog } from '../dialog.tsx';
import { Flyout } from '../flyout.tsx';
import { HoverCard } from '../hover-card.tsx';
import { KeyCaps } from '../key-caps.tsx';
import { MenuCheck, MenuChoice, MenuItem, MenuRule } from '../menu-items.tsx';
import { ContextMenu, Menu, SubMenu } from '../menu.tsx';
import { NoticeLine } from '../notice-line.tsx';
import { Bar, Empty, Failed, Loading } from '../page-states.tsx';
import { Popover } from '../popover.tsx';
import { TextField } from '../text-field.tsx';
import { ToolRow } from '../tool-row.tsx';
import { tipLook, TipText } from '../tooltips.tsx';
import { says } from './reports.tsx';
import { Box, Sheet } from './sheet.tsx';

/**
 * Both text fields that use this are given a constant `value`, so there is no state for typed text
 * to go to.
 */
const nothing = () => {};

/**
 * `kept` and `sort` belong to the rendered copy, so ticking an item in one of the three menus
 * leaves the others as they were. `says('Opened')` runs while rendering but only builds the
 * handler; calling `report` there directly would write to the list during render instead of on
 * selection.
 */
function MatchMenu() {
  const [kept, setKept] = useState(true);
  const [sort, setSort] = useState('newest');
  return (
    <>
      <MenuItem icon={PlayIcon} chord="Enter" onSelect={says('Opened')}>
        Open
      </MenuItem>
      <MenuItem icon={FolderSimpleIcon} chord="F" onSelect={says('Filed')}>
        File…
      </MenuItem>
      <MenuCheck icon={ShieldCheckIcon} on={kept} onChange={setKept}>
        Never delete
      </MenuCheck>
      <SubMenu icon={ExportIcon} label="Share">
        <MenuItem onSelect={says('Shared the match')}>With the match</MenuItem>
        <MenuItem onSelect={says('Shared the notes')}>Notes only</MenuItem>
      </SubMenu>
      <MenuItem icon={ArrowClockwiseIcon} disabledReason="Its demo is gone" onSelect={says('Updated')}>
        Update replay
      </MenuItem>
      <MenuRule />
      <MenuChoice
        label="Sort by"
        value={sort}
        onChange={setSort}
        options={[
          { value: 'newest', label: 'Newest first' },
          { value: 'name', label: 'Name' },
        ]}
      />
      <MenuRule />
      <MenuItem icon={TrashIcon} chord="2" danger onSelect={says('Asked to delete')}>
        Delete…
      </MenuItem>
    </>
  );
}

/**
 * The same items sit behind a text button, an icon button and a right click. `ContextMenu` takes a
 * function where `Menu` takes children; here it ignores its argument, since the items don't depend
 * on what was clicked.
 */
const Menus = () => (
  <div className="grid justify-items-start gap-2.5">
    <Menu trigger={<Button>Match menu</Button>}>
      <MatchMenu />
    </Menu>
    <Menu trigger={<IconButton icon={DotsThreeIcon} label="More" />}>
      <MatchMenu />
    </Menu>
    <ContextMenu
      menu={() => <MatchMenu />}
      className="grid h-20 w-full place-items-center bg-well text-muted-foreground"
    >
      Right click
    </ContextMenu>
  </div>
);

/**
 * The first line has a fixed width, which gives `justify-between` room to push the time to the far
 * edge.
 */
const CardFacts = () => (
  <>
    <p className="flex w-58 justify-between">
      <b className="font-semibold">3 kills in 4.2 s</b>
      <span className="font-stretch-semi-condensed text-muted-foreground">R5 0:58</span>
    </p>
    <p className="mt-0.5">oru, wren, jpeg</p>
    <p className="text-muted-foreground">AK-47, 2 headshots</p>
    <p className="mt-1 text-muted-foreground">Click to watch from the first</p>
  </>
);

/**
 * The first two tips are plain boxes in the `tipLook` style and not opened by a pointer, so they
 * stay in view for a picture. `Popover` hands its children a `close` function, and the Rename
 * button does nothing but call it.
 */
const Tips = () => (
  <div className="grid justify-items-start gap-3">
    <div className={tipLook}>
      <TipText label="Hold line" chord="H" />
    </div>
    <div className={tipLook}>
      <TipText label="Stops" chord="D" reason="Reparse this match’s demo to see this." />
    </div>
    <HoverCard card={<CardFacts />}>
      <button type="button" className="rounded-sm bg-well px-2 py-1">
        Hover card
      </button>
    </HoverCard>
    <Popover label="Rename the folder" trigger={<Button>Popover</Button>}>
      {(close) => (
        <div className="flex gap-2">
          <TextField label="Name" value="Scrimmages" onChange={nothing} />
          <Button look="primary" onClick={close}>
            Rename
          </Button>
        </div>
      )}
    </Popover>
  </div>
);

/**
 * `layer` goes to the choice as its value and to `Flyout` as `showOn`, so both get each new pick
 * in the same render. `on` is separate: switching the tool off keeps the chosen layer.
 */
function ToolFlyout() {
  const [on, setOn] = useState(true);
  const [layer, setLayer] = useState('stops');
  return (
    <Flyout
      label="Aim layers"
      side="bottom"
      showOn={layer}
      className="w-50"
      flyout={
        <div className="-mx-1.5">
          <Choice
            fill
            label="Aim layer"
            value={layer}
            onChange={setLayer}
            options={[
              { value: 'damage', label: 'Damage', detail: '412 ms' },
              { value: 'aim', label: 'Aim', detail: '4.1°' },
              { value: 'stops', label: 'Stops', detail: '78%' },
              { value: 'peeks', label: 'Peeks', detail: '64%' },
            ]}
          />
          <p className="mx-1.5 mt-2 text-muted-foreground">Were you standing still when you fired?</p>
        </div>
      }
    >
      <ToolRow icon={PlayIcon} label="Aim" chord="D" on={on} onChange={setOn} />
    </Flyout>
  );
}

function Dialogs() {
  // One value for both dialogs means that they can't be open together: 'confirm' opens the first,
  // 'plain' the second, and undefined neither.
  const [open, setOpen] = useState<'confirm' | 'plain'>();
  // Nothing else here resets `open`. The confirm and `instead` handlers only report, so after
  // either of them the dialog goes away only if it calls `onClose`.
  const close = () => setOpen(undefined);
  return (
    <div className="flex gap-2">
      <Button onClick={() => setOpen('confirm')}>Delete a match…</Button>
      <Button onClick={() => setOpen('plain')}>Add a demo…</Button>
      <ConfirmDialog
        title="Delete this match?"
        confirm="Delete"
        open={open === 'confirm'}
        onClose={close}
        onConfirm={says('Deleted')}
        instead={{ label: 'Shrink to 2D instead', onChoose: says('Shrunk') }}
      >
        Nuke 7–13 will be removed for good, along with its match data and 2D replay.
      </ConfirmDialog>
      <Dialog
        title="Add a demo"
        open={open === 'plain'}
        onClose={close}
        actions={
          <>
            <Button size="large" onClick={close}>
              Cancel
            </Button>
            <Button size="large" look="primary" onClick={close}>
              Add demo
            </Button>
          </>
        }
      >
        <TextField label="Address of the demo" placeholder="Address of the demo" value="" onChange={nothing} />
      </Dialog>
    </div>
  );
}

/**
 * The three bars have different widths so that they look like lines of text. `raw` keeps the
 * system's own error apart from the sentence meant for people.
 */
const PageStates = () => (
  <div className="grid grid-cols-3 gap-6">
    <Empty title="No notes yet">
      Press <KeyCaps chord="Ctrl+N" /> while you watch. The picture is saved with it.
    </Empty>
    <Loading label="Loading the notes">
      <div className="grid gap-1.5">
        <Bar width="38%" />
        <Bar width="92%" />
        <Bar width="70%" />
      </div>
    </Loading>
    <Failed title="Couldn’t load the notes" raw="EBUSY: resource busy or locked" onAction={says('Tried again')}>
      The match file is open in another program.
    </Failed>
  </div>
);

/**
 * The field names double as column ids, because `Maps` reads `sort.column` as a key of this type.
 */
type MapRow = { map: string; matches: number; won: number; damage: number; change: number };
/**
 * `map` is the row key in the table and must stay unique. The changes include positive, negative
 * and zero values, so each ink of `changeInk` appears.
 */
const maps: MapRow[] = [
  { map: 'Mirage', matches: 14, won: 64, damage: 88.1, change: 4.1 },
  { map: 'Ancient', matches: 9, won: 56, damage: 92.4, change: 1.6 },
  { map: 'Dust 2', matches: 11, won: 55, damage: 81, change: 0 },
  { map: 'Inferno', matches: 7, won: 43, damage: 76.8, change: -2.2 },
  { map: 'Nuke', matches: 6, won: 33, damage: 64.7, change: -5.9 },
];
/**
 * Zero is neither good nor bad and gets the muted ink.
 */
const changeInk = (change: number) =>
  change > 0 ? 'text-good-ink' : change < 0 ? 'text-bad-ink' : 'text-muted-foreground';
/**
 * `cell` only shapes what is shown; sorting reads the raw field. Damage 81 is shown as 81.0 but
 * compared as a number, and the percent sign on Won plays no part in its order.
 */
const columns: Column<MapRow>[] = [
  { id: 'map', title: 'Map', cell: ({ map }) => map, sorts: true },
  { id: 'matches', title: 'Matches', cell: ({ matches }) => matches, figures: true, sorts: true },
  { id: 'won', title: 'Won', cell: ({ won }) => `${won}%`, figures: true, sorts: true },
  { id: 'damage', title: 'Damage', cell: ({ damage }) => damage.toFixed(1), figures: true, sorts: true },
  {
    id: 'change',
    title: 'Change',
    figures: true,
    sorts: true,
    // `toFixed` writes its own hyphen for negatives, so only the plus has to be added, and the
    // hyphen is then swapped for a true minus sign: 4.1 gives +4.1, -2.2 gives −2.2, and 0 gives
    // 0.0 with no sign.
    cell: ({ change }) => (
      <span className={changeInk(change)}>{`${change > 0 ? '+' : ''}${change.toFixed(1)}`.replace('-', '−')}</span>
    ),
  },
];

function Maps() {
  // Starting with the highest change first gives the same order in which `maps` is written.
  const [sort, setSort] = useState<Sort>({ column: 'change', descending: true });
  // The cast is not checked. With a column id that is no field of `MapRow`, both sides of the
  // comparison would be undefined, every pair would count as equal, and the rows would silently
  // keep their written order.
  const key = sort.column as keyof MapRow;
  // `toSorted` returns a new array, which matters because `maps` is shared by the whole module.
  // Comparing with `<` and `>` serves both the names and the numbers. The factor -1 turns the
  // order round: for -5.9 against 4.1 the result is -1 times -1, so 4.1 comes first. Equal rows
  // keep their written order in both directions.
  const rows = maps.toSorted((a, b) => (a[key] < b[key] ? -1 : a[key] > b[key] ? 1 : 0) * (sort.descending ? -1 : 1));
  return (
    <DataTable label="Your maps" columns={columns} rows={rows} keyOf={({ map }) => map} sort={sort} onSort={setSort} />
  );
}

const Notices = () => (
  <div className="grid gap-3">
    <NoticeLine kind="info">Video is already compact</NoticeLine>
    <NoticeLine kind="success">Shrunk to 2D. Freed 1.4 GB.</NoticeLine>
    <NoticeLine kind="warning">Only 8.2 GB left on the recordings drive</NoticeLine>
    <NoticeLine kind="error">Recording paused, storage is full</NoticeLine>
    <NoticeLine kind="working">Preparing 3 files</NoticeLine>
  </div>
);

/**
 * The sizes named in the samples are typed text, not measured, so a change to one of the text
 * classes has to be repeated here by hand.
 */
const Type = () => (
  <div className="grid gap-2">
    <p className="text-figure font-stretch-semi-condensed">
      412 <span className="text-base font-normal tracking-normal text-muted-foreground">ms, 28</span>
    </p>
    <p className="text-head">Page title, 20</p>
    <p className="text-title">Panel or match, 15</p>
    <p className="text-base">Sentences people read, 13</p>
    <p>Labels, rows, buttons, 12</p>
    <p className="text-micro text-muted-foreground">Axis, counts, captions, 11</p>
  </div>
);

/**
 * There are four columns and a `wide` box takes two, so the first four boxes fill one row, Dialogs
 * and the page states the next, and the table and the flyout the last. `Sheet` has a fixed height
 * and hides what overflows, so a box added at the end may be cut off.
 */
export const Floating = () => (
  <Sheet label="Menus, cards and dialogs" columns="260px 232px 280px minmax(0, 1fr)">
    <Box title="Menus">
      <Menus />
    </Box>
    <Box title="Tooltips, card, popover">
      <Tips />
    </Box>
    <Box title="Notices">
      <Notices />
    </Box>
    <Box title="Type">
      <Type />
    </Box>
    <Box title="Dialogs" wide>
      <Dialogs />
    </Box>
    <Box title="Empty, loading, failed" wide>
      <PageStates />
    </Box>
    <Box title="Table" wide>
      <Maps />
    </Box>
    <Box title="Tool flyout">
      <ToolFlyout />
    </Box>
  </Sheet>
);
