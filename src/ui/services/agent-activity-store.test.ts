/*
 * Drives the store through a fake bridge: each test sends agent events and reads the run of a
 * scope straight back. The reads need no waiting, because the store swaps its map at once and
 * holds back only the redraw signal. The helpers share one clock, so an expected time can be
 * compared with the event that caused it. The cases cover how text, steps and commands gather in a
 * run, and then the limits on what is kept.
 */
import { TestBed } from '@angular/core/testing';

import type { AgentNews } from '#shared/agent/activity';

import { AgentActivityStore } from './agent-activity-store';
import { EMPTY_RUN } from './live-agent-run';
import { installFakeBridge } from './window-bridge.fixture';

const START = Date.parse('2027-01-05T10:00:00.000Z');

describe('AgentActivityStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let store: AgentActivityStore;
  let clock: number;

  beforeEach(() => {
    bridge = installFakeBridge();
    store = TestBed.inject(AgentActivityStore);
    clock = START;
    store.start();
    // The second call must change nothing; the last test counts a single listener.
    store.start();
  });
  afterEach(() => bridge.remove());

  /** One event a second, from the first second on. */
  function tell(news: AgentNews) {
    // The clock moves before the event is sent, so afterwards it equals the time of the newest
    // event. Expectations such as `turnStartedAt: clock` rely on that, as their argument is
    // evaluated after the call inside `expect`.
    clock += 1000;
    const at = new Date(clock).toISOString();
    bridge.tell('event:agent-activity', { ...news, scopeId: 'T1', at });
    return store.forScope('T1');
  }
  const delta = (turn: number, chunk: string, chars: number) =>
    tell({ type: 'model_delta', turn, chunk, chars });
  const step = (id: string, action: 'run_command' | 'read_file' = 'read_file') =>
    tell({ type: 'step', id, turn: 1, action, title: id });

  it('begins the text of the model again with each turn, and with each new reply', () => {
    tell({ type: 'turn_start', turn: 2 });
    expect(delta(2, 'ab', 500)).toMatchObject({ modelText: 'ab', modelChars: 500 });
    // A count of 0 does not begin a new reply: the text goes on, and its own length, 3, stands in
    // for the count.
    expect(delta(2, 'c', 0)).toMatchObject({ modelText: 'abc', modelChars: 3 });
    delta(2, 'd', 500);
    // Within one turn, a count that falls from 500 to 200 marks a new reply, so "abcd" is dropped.
    expect(delta(2, 'new', 200)).toMatchObject({ modelText: 'new', modelChars: 200 });
    expect(delta(3, 'x', 1)).toMatchObject({ turn: 3, turnStartedAt: clock, modelText: 'x' });
    // A step clears the text but leaves the count at 1.
    expect(step('S1')).toMatchObject({ modelText: '', modelChars: 1, lastEventAt: clock });
  });

  it('shows a command in the step that asked for it, and otherwise by itself', () => {
    step('S1', 'run_command');
    step('S2');
    tell({ type: 'command_start', id: 'C1', command: 'npm test' });
    tell({ type: 'command_output', id: 'C1', chunk: 'ok' });
    tell({ type: 'command_end', id: 'C1', exitCode: 0, durationMs: 40 });
    tell({ type: 'step_result', id: 'S1', ok: true, summary: 'Done' });
    tell({ type: 'command_start', id: 'C2', command: 'ls' });
    // No command has this id, so the output must neither add an item nor end up in C2.
    const { items } = tell({ type: 'command_output', id: 'gone', chunk: 'x' });
    // C1 belongs to S1 although S2 came later, since S1 is the step that runs a command. C2 finds
    // no step still waiting for one and becomes an item of its own.
    expect(items).toMatchObject([
      { id: 'S1', command: { id: 'C1', output: 'ok', exitCode: 0 }, result: { ok: true } },
      { id: 'S2' },
      { id: 'C2', kind: 'command', title: 'Run ls', command: { exitCode: null } },
    ]);
  });

  it('keeps the newest of everything, and leaves what others hold as it was', () => {
    const before = delta(1, 'm'.repeat(45_000), 45_000);
    // The text is cut to 40,000 characters while the count still tells the full 45,000.
    expect(before).toMatchObject({ modelText: 'm'.repeat(40_000), modelChars: 45_000 });
    for (let index = 0; index < 130; index++) step(`S${index}`);
    tell({ type: 'command_start', id: 'C', command: 'x' });
    const { items } = tell({ type: 'command_output', id: 'C', chunk: 'o'.repeat(70_000) });
    expect(items).toHaveLength(120);
    // 130 steps and one command make 131 items. The newest 120 are S11 to S129 and the command, so
    // S0 to S10 are gone.
    expect(items[0]?.id).toBe('S11');
    expect(items.at(-1)?.command?.output).toHaveLength(60_000);
    // This run was handed out before the steps came. It stays empty only if each event builds a
    // new run instead of changing the old one.
    expect(before.items).toHaveLength(0);
  });

  it('forgets the run that was silent the longest once there are very many', () => {
    const begin = (scopeId: string) =>
      bridge.tell('event:agent-activity', { type: 'turn_start', turn: 1, scopeId, at: '' });
    for (let index = 0; index < 200; index++) begin(`T${index}`);
    // T0 is taken out and put back at the end, which leaves T1 as the oldest. The next new scope
    // finds 200 runs and pushes out T1.
    begin('T0');
    begin('new');
    expect([...store.runs().keys()].slice(-2)).toEqual(['T0', 'new']);
    expect(store.runs().size).toBe(200);
    expect(store.forScope('T1')).toBe(EMPTY_RUN);
  });

  it('times an event without a readable time by its own clock, and drops one without a scope', () => {
    const event = { type: 'turn_start', turn: 1, scopeId: 'T2', at: 'soon' } as const;
    bridge.tell('event:agent-activity', event);
    bridge.tell('event:agent-activity', { ...event, scopeId: '' });
    expect(store.forScope('T2').turnStartedAt).toBeGreaterThan(0);
    expect(store.runs().size).toBe(1);
    store.clear('T2');
    // A null scope is looked up as an empty id, which the listener never stores, so it yields the
    // shared empty run.
    expect([store.forScope('T2'), store.forScope(null)]).toEqual([EMPTY_RUN, EMPTY_RUN]);
    expect(bridge.listenersOf('event:agent-activity')).toBe(1);
  });
});
