/*
 * Runs the page's interface against a fake connection that answers with one shared object, so a
 * command that was passed on can be told from one that was refused. The recorded calls are cleared
 * before each test, because the call counts and the negative assertion depend on it.
 */
import { beforeEach, expect, it, vi } from 'vitest';

import type { Connection } from './connection';
import { createOrvane } from './orvane';

const answer = { ok: true };
const connection = {
  invoke: vi.fn<Connection['invoke']>(async () => answer),
  on: vi.fn<(channel: string, listener: (event: unknown) => void) => () => void>(() => () => {}),
};
const orvane = createOrvane(connection, async () => '');
// Only the records go. The implementations stay, so `invoke` still resolves to `answer`.
beforeEach(() => void vi.clearAllMocks());

it('passes a command on as it is', async () => {
  const payload = { title: 'Tidy up' };
  const { signal } = new AbortController();
  expect(await orvane.invoke('task:create', payload, signal)).toBe(answer);
  expect(connection.invoke).toHaveBeenCalledWith('task:create', payload, signal);
});

// An event channel is no command, and `constructor` would be found if the lookup went through a
// plain object.
it.each(['event:task-updated', 'constructor', ''])(
  'refuses the command "%s" without asking anyone',
  async (channel) => {
    expect(await orvane.invoke(channel)).toEqual({
      ok: false,
      error: { code: 'FORBIDDEN_CHANNEL', message: `Channel not allowed: ${channel}` },
    });
    expect(connection.invoke).not.toHaveBeenCalled();
  },
);

it('subscribes to events only', () => {
  expect(() => orvane.on('task:create', () => {})).toThrow(
    'Event channel not allowed: task:create',
  );
  orvane.on('event:task-updated', () => {});
  expect(connection.on).toHaveBeenCalledOnce();
});

it('tells whether a text reached the clipboard', async () => {
  expect(await orvane.writeClipboard('')).toBe(true);
  expect(connection.invoke).toHaveBeenCalledWith('clipboard:write', { text: '' }, undefined);
  // The fake decides this outcome, once; nothing here measures the text.
  connection.invoke.mockResolvedValueOnce({ ok: false, error: { code: 'BAD_INPUT', message: '' } });
  expect(await orvane.writeClipboard('x'.repeat(1_000_001))).toBe(false);
});
