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

test('joins the pieces of a stream, and sends them 120 ms after the first', () => {
  for (const [index, chunk] of ['{"act', '', 'ion"'].entries()) {
    agentActivity.modelText('T1', 3, chunk, 5 + index);
    vi.advanceTimersByTime(35);
  }
  expect(heard).toEqual([]);
  vi.advanceTimersByTime(15);
  expect(heard).toMatchObject([
    { type: 'model_delta', scopeId: 'T1', turn: 3, chunk: '{"action"', chars: 7 },
  ]);
});

test('sends text before the next news of its scope, and leaves other scopes alone', () => {
  agentActivity.commandOutput('T1', 'a', 'one');
  agentActivity.commandOutput('T1', 'b', 'two');
  agentActivity.commandOutput('T2', 'c', 'three');
  agentActivity.emit('T1', { type: 'turn_start', turn: 2 });
  expect(heard.map((event) => ('chunk' in event ? event.chunk : event.type))).toEqual([
    'one',
    'two',
    'turn_start',
  ]);
  vi.runAllTimers();
  expect(heard).toHaveLength(4);
});
