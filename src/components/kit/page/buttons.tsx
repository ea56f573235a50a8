/*
 * Draws live samples of the kit's buttons, choices, tabs and on/off marks in several of their
 * states. Looks and forced states come from small tables at the top, and the components map over
 * them, so one new entry adds a row or a column. The `data-show` values are what the selectors
 * written by `forceStates` match, which lets hover, press and focus styles show with no pointer on
 * the page. Each component holds its own state, so the samples also answer to real clicks without
 * affecting another group.
 */
import { EyeIcon, ScissorsIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { Button, type ButtonLook, IconButton, ToggleButton } from '../button.tsx';
import { Choice } from '../choice.tsx';
import { ConfirmButton } from '../confirm-button.tsx';
import { Check, RadioMark, Switch } from '../on-off.tsx';
import { Tabs } from '../tabs.tsx';
import { says } from './reports.tsx';

/**
 * `name` heads the column and serves as the React key, so it must be unique; whatever else an
 * entry holds is spread onto the control. `data-show` is a list separated by spaces because
 * `forceStates` tests it with `~=`: 'hover active' matches both the hover and the active rules, as
 * a real press does, while Rest carries no attribute and nothing is forced.
 */
const shown = [
  { name: 'Rest' },
  { name: 'Hover', 'data-show': 'hover' },
  { name: 'Pressed', 'data-show': 'hover active' },
  { name: 'Focus', 'data-show': 'focus-visible' },
];
const off = 'Nothing to keep yet';

/**
 * In order: row title and key, look, text at rest, text passed as `busy`. The Danger row thus
 * reads Delete in its first five cells and passes Deleting in the sixth.
 */
const looks: [string, ButtonLook, string, string][] = [
  ['Primary', 'primary', 'Keep', 'Keeping'],
  ['Plain', 'plain', 'Keep', 'Keeping'],
  ['Quiet', 'quiet', 'Keep', 'Keeping'],
  ['Danger', 'danger', 'Delete', 'Deleting'],
];

/**
 * The header has an empty corner cell, the four names from `shown`, then Off and Busy, and the
 * rows below must fill their cells in that same order. The toggle row has no busy sample and stops
 * one cell early.
 */
export function Buttons() {
  // All five toggles share this value, so pressing one of them changes the whole row.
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

/**
 * The middle button passes no size and so shows the default. The second press of the confirm
 * button is drawn as a separate button with the `armed` look and the same words, so that both
 * steps can be seen at once without pressing anything.
 */
export function Sizes() {
  return (
    <div className="grid justify-items-start gap-2.5">
      <Button size="small">24 in bars and rows</Button>
      <Button>28 everywhere else</Button>
      <Button size="large">32 in dialogs</Button>
      <div className="h-px w-full bg-border" />
      <span className="flex items-center gap-2 text-muted-foreground">
        <ConfirmButton confirm="Remove 12 matches" onConfirm={says('Removed all')}>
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

export function OneOfSeveral() {
  // Each of the three starting values has to equal the `value` of one of its options, or the group
  // would start with nothing chosen.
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

/**
 * The grid has five columns, and cells flow into it by order alone, so the header and each `row`
 * must give exactly five children: a name and four states.
 */
export function OnOrOff() {
  // This one boolean drives all 24 marks. The off rows show `!on` and turn the answer round on the
  // way back: while `on` is true the Switch row shows false, and switching it on calls
  // `setOn(false)`, which also turns the Switch on row off. `RadioMark` passes no value when
  // chosen, so its two rows set false and true outright.
  const [on, setOn] = useState(true);
  // The order must match the header names and the key list in `row`. `show` goes on the span
  // around the mark, not on the mark itself, which works because the forced selectors also match
  // what is inside a marked element; `disabledReason` goes to the mark.
  const states: { show?: string; disabledReason?: string }[] = [
    {},
    { show: 'hover' },
    { show: 'focus-visible' },
    { disabledReason: off },
  ];
  // `make` is called once for each state and must spread the props it is given, or the Off column
  // would look like Rest.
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
