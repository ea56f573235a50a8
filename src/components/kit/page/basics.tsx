import {
  CubeIcon,
  EyeIcon,
  HourglassMediumIcon,
  PaperPlaneTiltIcon,
  PlusIcon,
  ScissorsIcon,
} from '@phosphor-icons/react';
import { useState } from 'react';
import { Button, type ButtonLook, IconButton, ToggleButton } from '../button.tsx';
import { Choice } from '../choice.tsx';
import { ConfirmButton } from '../confirm-button.tsx';
import { Glyph } from '../glyph.tsx';
import { KeyCaps } from '../key-caps.tsx';
import { Count, Status, Tag } from '../marks.tsx';
import { Check, RadioMark, Switch } from '../on-off.tsx';
import { PathField } from '../path-field.tsx';
import { Picker } from '../picker.tsx';
import { Working } from '../progress.tsx';
import { Slider } from '../slider.tsx';
import { Swatches } from '../swatches.tsx';
import { Tabs } from '../tabs.tsx';
import { TextField } from '../text-field.tsx';
import { ToolRow } from '../tool-row.tsx';
import { Box, Sheet, State } from './sheet.tsx';

const nothing = () => {};
const shown = [
  { name: 'Rest' },
  { name: 'Hover', 'data-show': 'hover' },
  { name: 'Pressed', 'data-show': 'hover active' },
  { name: 'Focus', 'data-show': 'focus-visible' },
];
const off = 'Nothing to keep yet';

const looks: [string, ButtonLook, string, string][] = [
  ['Primary', 'primary', 'Keep', 'Keeping'],
  ['Plain', 'plain', 'Keep', 'Keeping'],
  ['Quiet', 'quiet', 'Keep', 'Keeping'],
  ['Danger', 'danger', 'Delete', 'Deleting'],
];

function Buttons() {
  const [on, setOn] = useState(true);
  return (
    <table className="w-full [&_td]:h-8.5 [&_td]:w-[14.5%] [&_th]:text-left [&_th]:font-normal">
      <tbody>
        <tr className="text-muted-foreground">
          <td />
          {[...shown.map(({ name }) => name), 'Off', 'Busy'].map((name) => (
            <td key={name}>{name}</td>
          ))}
        </tr>
        {looks.map(([name, look, word, working]) => (
          <tr key={name}>
            <th scope="row">{name}</th>
            {shown.map(({ name: state, ...show }) => (
              <td key={state}>
                <Button look={look} {...show}>
                  {word}
                </Button>
              </td>
            ))}
            <td>
              <Button look={look} disabledReason={off}>
                {word}
              </Button>
            </td>
            <td>
              <Button look={look} busy={working}>
                {word}
              </Button>
            </td>
          </tr>
        ))}
        <tr>
          <th scope="row">Icon</th>
          {shown.map(({ name: state, ...show }) => (
            <td key={state}>
              <IconButton look="plain" icon={ScissorsIcon} label="Clip" chord="C" {...show} />
            </td>
          ))}
          <td>
            <IconButton look="plain" icon={ScissorsIcon} label="Clip" disabledReason={off} />
          </td>
          <td>
            <IconButton look="plain" icon={ScissorsIcon} label="Clip" busy />
          </td>
        </tr>
        <tr>
          <th scope="row">Toggle on</th>
          {shown.map(({ name: state, ...show }) => (
            <td key={state}>
              <ToggleButton icon={EyeIcon} on={on} onChange={setOn} {...show}>
                X-ray
              </ToggleButton>
            </td>
          ))}
          <td>
            <ToggleButton icon={EyeIcon} on={on} onChange={setOn} disabledReason="Not on this match">
              X-ray
            </ToggleButton>
          </td>
        </tr>
      </tbody>
    </table>
  );
}

function Sizes() {
  return (
    <div className="grid justify-items-start gap-2.5">
      <Button size="small">24 in bars and rows</Button>
      <Button>28 everywhere else</Button>
      <Button size="large">32 in dialogs</Button>
      <div className="h-px w-full bg-border" />
      <span className="flex items-center gap-2 text-muted-foreground">
        <ConfirmButton confirm="Remove 12 matches" onConfirm={nothing}>
          Remove all
        </ConfirmButton>
        first press
      </span>
      <span className="flex items-center gap-2 text-muted-foreground">
        <Button look="armed">Remove 12 matches</Button>
        second press
      </span>
    </div>
  );
}

function OneOfSeveral() {
  const [view, setView] = useState('pov');
  const [scope, setScope] = useState('spot');
  const [tab, setTab] = useState('notes');
  return (
    <div className="grid justify-items-start gap-2.5">
      <Choice
        label="Show"
        value={view}
        onChange={setView}
        options={[
          { value: 'pov', label: 'POV' },
          {
            value: '2d',
            label: '2D',
            tip: { label: '2D replay', chord: 'M', also: { chord: 'Shift+M', does: 'Map size' } },
          },
          { value: '3d', label: '3D' },
        ]}
      />
      <Choice
        label="Scope"
        size="small"
        value={scope}
        onChange={setScope}
        options={[
          { value: 'round', label: 'Round' },
          { value: 'spot', label: 'Spot' },
          { value: 'match', label: 'Match', disabledReason: 'This match has one round' },
        ]}
      />
      <div className="w-full">
        <Tabs
          label="Panel"
          value={tab}
          onChange={setTab}
          tabs={[
            { value: 'notes', label: 'Notes', count: 4 },
            { value: 'moments', label: 'Moments', count: 9 },
            { value: 'deaths', label: 'Deaths', count: 15 },
          ]}
        />
      </div>
    </div>
  );
}

function OnOrOff() {
  const [on, setOn] = useState(true);
  const states: { show?: string; disabledReason?: string }[] = [
    {},
    { show: 'hover' },
    { show: 'focus-visible' },
    { disabledReason: off },
  ];
  const row = (name: string, isOn: boolean, make: (props: object, label: string) => React.ReactNode) => (
    <>
      <span>{name}</span>
      {states.map(({ show, ...props }, index) => (
        <span key={['rest', 'hover', 'focus', 'off'][index]} data-show={show} className="flex">
          {make(props, `${name}, ${isOn ? 'on' : 'off'}`)}
        </span>
      ))}
    </>
  );
  return (
    <div className="grid grid-cols-[1fr_repeat(4,40px)] items-center gap-x-2 gap-y-3">
      <span />
      {['Rest', 'Hover', 'Focus', 'Off'].map((name) => (
        <span key={name} className="text-muted-foreground">
          {name}
        </span>
      ))}
      {row('Switch', false, (props, label) => (
        <Switch label={label} on={!on} onChange={(next) => setOn(!next)} {...props} />
      ))}
      {row('Switch on', true, (props, label) => (
        <Switch label={label} on={on} onChange={setOn} {...props} />
      ))}
      {row('Check', false, (props, label) => (
        <Check label={label} on={!on} onChange={(next) => setOn(!next)} {...props} />
      ))}
      {row('Check on', true, (props, label) => (
        <Check label={label} on={on} onChange={setOn} {...props} />
      ))}
      {row('Choice', false, (props, label) => (
        <RadioMark label={label} on={!on} onChoose={() => setOn(false)} {...props} />
      ))}
      {row('Choice on', true, (props, label) => (
        <RadioMark label={label} on={on} onChoose={() => setOn(true)} {...props} />
      ))}
    </div>
  );
}

function Fields() {
  const [name, setName] = useState('Scrimmages');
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
  const [limit, setLimit] = useState(250);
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
          onCommit={setLimit}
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
  </div>
);

function Tools() {
  const [on, setOn] = useState(true);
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

const folders = ['Season 3 / Premier', 'Season 3 / Faceit', 'Season 3 / Pre-season', 'Scrimmages', 'League matches'];

function PickOrCreate() {
  const [query, setQuery] = useState('Season 3 / Pre');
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
      <Button icon={PaperPlaneTiltIcon} disabledReason="Play a match or import a demo first">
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
