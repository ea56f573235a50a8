/*
 * Pins the words and tones of the top bar in two tables: one runs `liveStatus` over facts about
 * the game, the other runs the two functions behind the ignore switch. The facts build on each
 * other by spreading, from a closed game to an open one to one on a server, so each case names
 * just what differs. A change to a base therefore reaches the cases built on it.
 */
import { expect, test } from 'vitest';
import type { SessionIgnoreStatus } from '../../../shared/records/game-state.ts';
import { ignoreExplanation, saysRealMatchesSave } from './ignore-words.ts';
import { type LiveFacts, liveStatus } from './live-status.ts';

const closed: LiveFacts = {
  cs2Open: false,
  onServer: false,
  link: { status: 'waiting', details: null },
  ignore: { state: 'off', unavailable: 'cs2-not-running' },
  savingReady: true,
};
/**
 * `ignore` is replaced whole, which drops the 'cs2-not-running' that `closed` carries.
 */
const open: LiveFacts = {
  ...closed,
  cs2Open: true,
  link: { status: 'connected', details: null },
  ignore: { state: 'off' },
};
const onNuke: LiveFacts = { ...open, onServer: true, link: { status: 'connected', details: 'de_nuke' } };
/**
 * Leaves out `cs2Found`, which gives the sentence about CS2 not reaching the app; the case that
 * adds `cs2Found: false` gets the other one.
 */
const cutOff = { status: 'disconnected', details: null };

// The case with 'de_dust2' keeps the link on 'de_nuke' and expects Dust 2: the map stored with the
// ignore status wins over the one being played.
test.each<{ facts: LiveFacts; expected: Partial<ReturnType<typeof liveStatus>> }>([
  {
    facts: closed,
    expected: { tone: 'closed', label: 'CS2 closed', lead: expect.stringContaining('Your next match') },
  },
  {
    facts: { ...closed, link: undefined },
    expected: { tone: 'closed', lead: expect.stringContaining('Your next match') },
  },
  { facts: { ...closed, link: cutOff }, expected: { tone: 'closed', lead: expect.stringContaining("isn't reaching") } },
  {
    facts: { ...closed, link: { ...cutOff, cs2Found: false } },
    expected: { lead: expect.stringContaining("can't find CS2") },
  },
  { facts: { ...open, link: cutOff }, expected: { tone: 'problem', label: 'CS2 not connected' } },
  { facts: open, expected: { tone: 'watching', title: 'CS2 open, watching for your next match' } },
  { facts: { ...open, savingReady: false }, expected: { lead: expect.stringContaining('keeps matches from saving') } },
  { facts: onNuke, expected: { lead: "You're on Nuke. A match that starts on this server saves." } },
  {
    facts: { ...onNuke, ignore: { state: 'off', unavailable: 'match-recording' } },
    expected: { tone: 'saving', title: 'CS2 open, saving this match on Nuke' },
  },
  {
    facts: { ...onNuke, ignore: { state: 'ignoring', mapName: 'de_dust2', dropped: true } },
    expected: { lead: 'A match on this Dust 2 server was skipped, and nothing else here saves.' },
  },
  {
    facts: { ...open, ignore: { state: 'ignoring' } },
    expected: { title: 'Ignoring this session', lead: 'Nothing on this server saves.' },
  },
  { facts: { ...open, ignore: { state: 'waiting' } }, expected: { tone: 'ignoring', label: 'Ignoring next server' } },
])('$expected', ({ facts, expected }) => {
  // Compares the listed fields only, so a case that gives just a `lead` doesn't pin the label or
  // the title.
  expect(liveStatus(facts)).toMatchObject(expected);
});

// `adds` is the answer while connected. 'real-match-server' expects true although the switch is
// blocked, 'cs2-not-running' expects false.
test.each<{ status: SessionIgnoreStatus; onServer?: boolean; says: string; adds: boolean }>([
  { status: { state: 'off', unavailable: 'cs2-not-running' }, says: 'Open CS2 first.', adds: false },
  { status: { state: 'off', unavailable: 'real-match-server' }, says: "doesn't look like practice", adds: true },
  { status: { state: 'off' }, onServer: true, says: 'skip everything on this server', adds: true },
  { status: { state: 'off' }, says: 'skip the next server', adds: true },
  { status: { state: 'waiting' }, says: 'A real match turns it off.', adds: true },
])('the ignore switch explains $status', ({ status, onServer = false, says, adds }) => {
  expect(ignoreExplanation(status, onServer)).toContain(says);
  expect(saysRealMatchesSave(status, true)).toBe(adds);
  // The same statuses without a connection: the line about real matches goes away in each case.
  expect(saysRealMatchesSave(status, false)).toBe(false);
});
