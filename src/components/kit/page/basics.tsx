/*
 * Samples of the basic controls, laid out in titled boxes on one sheet. Each group sets its
 * controls side by side in several states, such as rest, hover, focus, error and off. Samples that
 * can be tried out keep their value in local state, while the others get a fixed value and an
 * empty handler, so they stay in the state they show. Nothing is stored: all values start over
 * when the page is mounted again.
 */
import {
  CubeIcon,
  EyeIcon,
  HourglassMediumIcon,
  PaperPlaneTiltIcon,
  PlusIcon,
  ScissorsIcon,
} from '@phosphor-icons/react';
import { useState } from 'react';
import { Button } from '../button.tsx';
import { Glyph } from '../glyph.tsx';
import { KeyCaps } from '../key-caps.tsx';
import { Count, Status, Tag } from '../marks.tsx';
import { PathField } from '../path-field.tsx';
import { Picker } from '../picker.tsx';
import { Working } from '../progress.tsx';
import { Slider } from '../slider.tsx';
import { Swatches } from '../swatches.tsx';
import { TextField } from '../text-field.tsx';
import { ToolRow } from '../tool-row.tsx';
import { Buttons, OneOfSeveral, OnOrOff, Sizes } from './buttons.tsx';
import { report, says } from './reports.tsx';
import { Box, Sheet, State } from './sheet.tsx';

/**
 * For controls that require a handler while the sample has to keep its value.
 */
const nothing = () => {};

function Fields() {
  // Only the hover sample and the path take input. The other fields are controlled with a fixed
  // value, so typing doesn't change them.
  const [name, setName] = useState('Scrimmages');
  // `String.raw` keeps the backslashes. In a plain string `\R` is just `R`, and the path would
  // begin with `D:Recordings`.
  const [path, setPath] = useState(String.raw`D:\Recordings\Counter-Strike\Tolvanex\Matches`);
  return (
    <div className="grid gap-2.5">
      <State name="Rest">
        <TextField label="Folder, empty" placeholder="Folder name" value="" onChange={nothing} />
      </State>
      <State name="Hover" show="hover">
        <TextField label="Folder" value={name} onChange={setName} />
      </State>
      <State name="Focus" show="focus-within">
        <TextField label="Folder, being typed" value="Scrimm" onChange={nothing} />
      </State>
      <State name="Error">
        <TextField
          label="Folder with a known name"
          value="Premier"
          onChange={nothing}
          error="A folder here already has this name."
        />
      </State>
      <State name="Off">
        <TextField
          label="Folder of a coach"
          value="Premier"
          onChange={nothing}
          disabledReason="Marek named this folder"
        />
      </State>
      <State name="Path">
        <PathField label="Library folder" path={path} onCommit={setPath} />
      </State>
    </div>
  );
}

function Sliders() {
  // Lies on a step of its slider: from 20 in steps of 10, 250 is the 23rd.
  const [limit, setLimit] = useState(250);
  // Also on a step: 0.25 plus five times 0.25 is 1.5. A start value between two steps couldn't be
  // reached again by stepping.
  const [speed, setSpeed] = useState(1.5);
  return (
    <div className="grid gap-2.5">
      <State name="Rest">
        <Slider
          label="Library size limit"
          value={limit}
          min={20}
          max={560}
          step={10}
          format={(gb) => `${gb} GB`}
          onCommit={(gb) => {
            // The slider shows the `value` it is given, so the new limit has to be kept here; the
            // report alone would leave the old one in place.
            setLimit(gb);
            report(`Saved ${gb} GB`);
          }}
        />
      </State>
      <State name="Focus" show="focus-visible">
        <Slider
          label="Speed"
          value={speed}
          min={0.25}
          max={2}
          step={0.25}
          format={(times) => `${times}×`}
          onCommit={setSpeed}
        />
      </State>
      <State name="Off">
        <Slider
          label="Trail length"
          value={4}
          min={1}
          max={9}
          format={(seconds) => `${seconds} s`}
          onCommit={nothing}
          disabledReason="Turn on trails first"
        />
      </State>
      <State name="Working">
        <Working label="Building 2D replay" part={0.62} />
      </State>
      <State name="Waiting">
        <span className="flex items-center gap-2 text-muted-foreground">
          <Glyph icon={HourglassMediumIcon} size={12} />
          Next in line
        </span>
      </State>
    </div>
  );
}

/**
 * The chords cover a modifier with a letter, a key with a word for a name, a bare sign, and an
 * arrow, which key caps print as a symbol.
 */
const Marks = () => (
  <div className="grid gap-2.5">
    <span className="flex items-center gap-2">
      <KeyCaps chord="Ctrl+K" />
      <KeyCaps chord="Space" />
      <KeyCaps chord="?" />
      <KeyCaps chord="Shift+ArrowLeft" />
    </span>
    <span className="flex gap-2">
      <Tag>#utility</Tag>
      <Tag on>#reload</Tag>
      <Tag>Suggested</Tag>
    </span>
    <span className="flex gap-2">
      <Status tone="good">Watching</Status>
      <Status tone="warning">Ignoring</Status>
      <Status tone="plain" hollow>
        CS2 closed
      </Status>
    </span>
    <span>
      New <Count>3</Count>
    </span>
    <span className="flex gap-2">
      <Button look="primary" chord="1">
        Keep
      </Button>
      <Button icon={ScissorsIcon} chord="C">
        Clip
      </Button>
      <Button look="quiet" chord="2">
        Delete
      </Button>
    </span>
  </div>
);

function Tools() {
  // One flag drives two rows, the first showing its opposite. At the start the first is off and
  // the third is on. Pressing the first calls `setOn(false)`, and they trade places, so there is
  // always one of each to look at.
  const [on, setOn] = useState(true);
  // Spread first into each row, so that a row's own props would win over these.
  const tool = { icon: EyeIcon, label: 'Sight lines', chord: 'S' };
  return (
    <div className="-mx-2 grid gap-0.5">
      <ToolRow {...tool} on={!on} onChange={(next) => setOn(!next)} />
      <ToolRow {...tool} on={false} onChange={nothing} data-show="hover" />
      <ToolRow {...tool} on={on} onChange={setOn} />
      <ToolRow {...tool} on={false} onChange={nothing} disabledReason="This map has no walls yet" />
    </div>
  );
}

/**
 * The names serve as option ids too, so they have to differ from each other and from `new`, the id
 * of the create option.
 */
const folders = ['Season 3 / Premier', 'Season 3 / Faceit', 'Season 3 / Pre-season', 'Scrimmages', 'League matches'];

function PickOrCreate() {
  // Kept as typed, with its spaces. Trimming happens only for the search and the create option, so
  // a space typed at the end doesn't vanish from the field.
  const [query, setQuery] = useState('Season 3 / Pre');
  // Matches anywhere in the name, whatever the case. "Season 3 / Pre" finds "Season 3 / Premier"
  // and "Season 3 / Pre-season"; both are offered, the first as the suggestion, and the create
  // option follows. An empty query matches every folder, of which the first two are shown, and
  // offers nothing to create.
  const found = folders.filter((name) => name.toLowerCase().includes(query.trim().toLowerCase()));
  return (
    <Picker
      label="File in a folder"
      query={query}
      onQuery={setQuery}
      onPick={({ text }) => setQuery(text)}
      options={[
        ...found.slice(0, 2).map((text, index) => ({ id: text, text, tag: index === 0 ? 'Suggested' : undefined })),
        ...(query.trim() ? [{ id: 'new', text: `Create “${query.trim()}”`, icon: PlusIcon, quiet: true }] : []),
      ]}
    />
  );
}

function Pen() {
  // The same string as the value of the first swatch. The colors are CSS values, not names: those
  // built on a variable change along with it, while white stays fixed.
  const [color, setColor] = useState('hsl(var(--you))');
  return (
    <div className="flex items-center gap-2">
      <Swatches
        label="Pen color"
        value={color}
        onChange={setColor}
        colors={[
          { value: 'hsl(var(--you))', name: 'Yours' },
          { value: '#fff', name: 'White' },
          { value: 'hsl(var(--side-t))', name: 'Yellow' },
          { value: 'hsl(var(--bad))', name: 'Red' },
        ]}
      />
      <span className="flex-1" />
      <Button look="quiet" size="small">
        Undo
      </Button>
      <Button look="quiet" size="small" disabledReason="Nothing drawn yet">
        Clear
      </Button>
    </div>
  );
}

/**
 * `minmax(0, 1fr)` lets a column get narrower than its content. With a plain `1fr`, a long path or
 * an unbroken label could push its column wider than the other three. `says('Sent')` is called
 * while rendering and gives back the handler, unlike `report`, which is called at the moment of
 * the event.
 */
export const Basics = () => (
  <Sheet label="Buttons, choices and fields" columns="repeat(4, minmax(0, 1fr))">
    <Box title="Buttons" wide>
      <Buttons />
    </Box>
    <Box title="Sizes">
      <Sizes />
    </Box>
    <Box title="One of several">
      <OneOfSeveral />
    </Box>
    <Box title="On or off">
      <OnOrOff />
    </Box>
    <Box title="Fields">
      <Fields />
    </Box>
    <Box title="Sliders and progress">
      <Sliders />
    </Box>
    <Box title="Keys, tags, marks">
      <Marks />
    </Box>
    <Box title="Tool rows">
      <Tools />
    </Box>
    <Box title="Pick or create">
      <PickOrCreate />
    </Box>
    <Box title="Off, and why">
      <Button icon={PaperPlaneTiltIcon} onClick={says('Sent')} disabledReason="Play a match or import a demo first">
        Send to coach
      </Button>
      <Button
        icon={CubeIcon}
        className="ml-2"
        tip={{ label: 'Stops', chord: 'D', reason: 'How still you stood when you fired.' }}
      >
        Aim
      </Button>
    </Box>
    <Box title="Pen">
      <Pen />
    </Box>
  </Sheet>
);
