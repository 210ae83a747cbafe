/*
 * Tests the command center in two layers. The ranking is called directly with small made-up
 * entries, and then with the real pages and settings, to pin which place a word leads to. The
 * dialog itself is opened through `ShellDialogs` over a fake bridge, whose answers decide what
 * there is to find, and is driven by events on its search field.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';

import type { CommandCenterEntry } from '../navigation/command-entry';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { ShellDialogs } from '../../shell/dialogs';
import { windowProviders } from '../../shell/window-providers';
// Loaded here, it takes no time of the first test.
import './command-center';
import { STATIC_COMMAND_ENTRIES } from './page-entries';
import { rankCommandEntries } from './rank-entries';
import { SETTING_ENTRIES } from './setting-entries';

/**
 * The label serves as the id too, so labels within one list should differ. `change` is spread last
 * and wins over the defaults.
 */
const entry = (label: string, change: Partial<CommandCenterEntry> = {}): CommandCenterEntry => ({
  id: label,
  label,
  description: '',
  path: '/tasks',
  icon: 'tasks',
  kind: 'task',
  ...change,
});

describe('rankCommandEntries', () => {
  const page = entry('Tasks', { kind: 'navigation' });
  const entries = [
    entry('Nightly deploy', { keywords: 'FAILED user' }),
    page,
    entry('Build', { keywords: 'FAILED' }),
    entry('deploy'),
    entry('Deploy notes', { description: 'Failed twice' }),
  ];

  // An empty query keeps the given order. For "deploy", the exact label comes before one that
  // starts with it, and that before one that has it further on. The words of a query may fit
  // different fields: "Deploy notes" has "failed" in its description, "Nightly deploy" in its
  // keywords. One word that fits nowhere rules an entry out.
  it.each([
    ['', ['Nightly deploy', 'Tasks', 'Build', 'deploy', 'Deploy notes']],
    ['task', ['Tasks', 'Build', 'deploy', 'Deploy notes', 'Nightly deploy']],
    ['  DEPLOY ', ['deploy', 'Deploy notes', 'Nightly deploy']],
    ['failed deploy', ['Deploy notes', 'Nightly deploy']],
    ['deploy nowhere', []],
  ])('answers %j with %j', (query, labels) => {
    expect(rankCommandEntries(entries, query).map(({ label }) => label)).toEqual(labels);
  });

  // The page is given last and its label does not start with "log", as those of all sixty records
  // do, so neither order nor a closer fit can explain its first place.
  it('puts a page before records that fit as well, however many they are', () => {
    const records = Array.from({ length: 60 }, (_, index) => entry(`Log ${index}`));
    const logs = entry('System Logs', { kind: 'navigation' });
    expect(rankCommandEntries([...records, logs], 'log')[0]).toBe(logs);
  });

  it.each(['istanbul', 'cafe', 'CAFÉ'])('finds %s however its accents are written', (query) => {
    // The accent is a combining character here, and lowercasing "İ" yields an "i" with a combining
    // dot, so lowercase alone would not find "istanbul". "Caf" is there to show that a shorter
    // name does not fit.
    const names = ['İstanbul, Cafe\u0301 Pera', 'Caf'].map((name) => entry(name));
    expect(rankCommandEntries(names, query)).toEqual([names[0]]);
  });
});

it.each([
  ['notification', 'Notification Channels'],
  ['smtp', 'Notification Channels'],
  ['slack', 'Notification Channels'],
  ['support ticket', 'Support'],
  ['workers', 'Workers'],
  ['relay', 'Triggers'],
  ['tunnel', 'Triggers'],
  ['remote approvals', 'Remote Approvals'],
  ['check for updates', 'Check for Updates'],
  ['clear data', 'Account & Services'],
  ['analytics', 'Analytics'],
])('finds the place for "%s"', (query, label) => {
  // These are the real entries, so a changed label or keyword can fail a row. Several queries,
  // such as "smtp", do not occur in the label that they must find.
  const entries = [...STATIC_COMMAND_ENTRIES, ...SETTING_ENTRIES];
  expect(rankCommandEntries(entries, query)[0]?.label).toBe(label);
});

describe('the command center', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  const task = { id: 'TK/1', name: 'Sort the invoices', status: 'COMPLETED' };

  beforeEach(() => {
    // Storage outlasts a test, and what one leaves there must not alter the order that the next
    // expects.
    localStorage.clear();
    // The page of a test has no layout.
    Element.prototype.scrollIntoView ??= () => undefined;
    bridge = installFakeBridge();
    TestBed.configureTestingModule({ providers: windowProviders });
  });
  afterEach(() => bridge.remove());

  async function open() {
    await TestBed.inject(ShellDialogs).show('commandCenter');
    // The entries arrive some time after the dialog is asked for. Each try draws once and fails
    // until an option stands there, which makes `waitFor` try again.
    await vi.waitFor(() => {
      TestBed.tick();
      expect(document.querySelector('[role=option]')).not.toBeNull();
    });
    const field = document.querySelector<HTMLInputElement>('input[type=search]')!;
    return {
      labels: () =>
        [...document.querySelectorAll('[role=option] strong')].map((row) => row.textContent),
      // Replaces the whole text. Setting `value` from code fires no event, so the field has to be
      // told, and the tick draws the new results before `labels` reads them.
      type(text: string) {
        field.value = text;
        field.dispatchEvent(new Event('input'));
        TestBed.tick();
      },
      press(key: string) {
        field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
        TestBed.tick();
      },
    };
  }

  it('opens a task by a part of its name, and puts it first the next time', async () => {
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigateByUrl').mockResolvedValue(true);
    bridge.answer('task:list', () => [task]);
    const first = await open();
    first.type('invo');
    expect(first.labels()).toEqual(['Sort the invoices']);
    first.press('Enter');
    // The slash in the id must be encoded, or `TK/1` would become two segments of the path. The
    // spy keeps the router from really going there.
    expect(navigate).toHaveBeenCalledWith('/tasks/TK%2F1');

    // Same id, new name: the task still comes first, ahead of Home, and under its new name. So it
    // is remembered by its id, while the text comes from the fresh list.
    bridge.answer('task:list', () => [{ ...task, name: 'Sort the bills' }]);
    const second = await open();
    expect(second.labels().slice(0, 2)).toEqual(['Sort the bills', 'Home']);
    second.type('bills');
    expect(second.labels()).toEqual(['Sort the bills']);
    second.press('Escape');
    expect(document.querySelector('cdk-dialog-container')).toBeNull();
  });

  it('keeps everything else when one kind cannot be listed, and pins without opening', async () => {
    bridge.answer('workflow:list', () => Promise.reject(new Error('Busy.')));
    bridge.answer('task:list', () => [task]);
    const { type, press, labels } = await open();
    expect(document.querySelector('[role=status]')?.textContent).toContain('could not be indexed');
    // Nothing was chosen by arrow yet, so going up wraps round to the last row.
    press('ArrowUp');
    expect(document.querySelector('.active strong')?.textContent).toBe(labels().at(-1));
    type('invoices');
    document
      .querySelector<HTMLElement>('[aria-label="Add Sort the invoices to favorites"]')
      ?.click();
    // The dialog must still be there with its button turned round, which shows that the click did
    // not open the task.
    TestBed.tick();
    expect(document.querySelector('[title="Remove favorite"]')).not.toBeNull();
    press('Escape');
  });
});
