/*
 * Checks when streamed text reaches the event bus, using fake timers so that the milliseconds are
 * exact. Each test collects in `heard` what the bus delivers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { AgentActivityEvent } from '#shared/agent/activity';
import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../../core/event-bus';
import { agentActivity } from './agent-activity';

let heard: AgentActivityEvent[];
let stopListening: () => void;

beforeEach(() => {
  vi.useFakeTimers();
  heard = [];
  stopListening = eventBus.on(IPC_EVENTS.agentActivity, ({ payload }) => void heard.push(payload));
});

afterEach(() => {
  stopListening();
  vi.useRealTimers();
});

test('sends the first piece of a stream at once, and joins the others every 120 ms', () => {
  // The pieces come at 0, 25, 50 and 75 ms, and the loop ends at 100. The flush at 120 joins the
  // second and fourth; the empty one is dropped. `chars` is that of the last piece, 5 + 3 = 8.
  for (const [index, chunk] of ['{', '"act', '', 'ion"'].entries()) {
    agentActivity.modelText('T1', 3, chunk, 5 + index);
    vi.advanceTimersByTime(25);
  }
  expect(heard).toMatchObject([{ type: 'model_delta', scopeId: 'T1', turn: 3, chunk: '{' }]);
  vi.advanceTimersByTime(20);
  expect(heard[1]).toMatchObject({ chunk: '"action"', chars: 8 });
  agentActivity.modelText('T1', 3, ': 1', 11);
  expect(heard).toHaveLength(2);
  vi.advanceTimersByTime(240);
  expect(heard).toHaveLength(3);
});

test('sends text before the next news of its scope, and leaves other scopes alone', () => {
  for (const piece of ['begins', 'one']) agentActivity.commandOutput('T1', 'a', piece);
  for (const piece of ['begins', 'two']) agentActivity.commandOutput('T1', 'b', piece);
  for (const piece of ['begins', 'three']) agentActivity.commandOutput('T2', 'c', piece);
  // Each 'begins' was sent at once and is dropped here, so only the second pieces are still
  // waiting.
  heard = [];
  agentActivity.emit('T1', { type: 'turn_start', turn: 2 });
  expect(heard.map((event) => ('chunk' in event ? event.chunk : event.type))).toEqual([
    'one',
    'two',
    'turn_start',
  ]);
  vi.runAllTimers();
  // The fourth is 'three', which waited for its own timer.
  expect(heard).toHaveLength(4);
});
