/*
 * Drives LogStore through a fake window bridge and checks how pushed entries and request answers
 * merge into one list, newest first. A test sets the answer for a channel, pushes entries through
 * tell and reads back the messages or the recorded payloads. The store has to be injected before
 * the first push, because its constructor is what subscribes to the event.
 */
import { TestBed } from '@angular/core/testing';

import type { LogEntry, LogLevel } from '#shared/log-entry';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { LogStore } from './log-store';

const entry = (message: string, level: LogLevel = 'info', component = 'main'): LogEntry => ({
  timestamp: '2030-01-01T00:00:00.000Z',
  level,
  message,
  component,
});

describe('LogStore', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => (bridge = installFakeBridge()));
  afterEach(() => bridge.remove());

  const tell = (...entries: LogEntry[]) => bridge.tell('event:log-appended', entries);
  function open() {
    const store = TestBed.inject(LogStore);
    return { store, messages: () => store.logs().map(({ message }) => message) };
  }

  it('loses and repeats nothing that is logged during a request', async () => {
    const { store, messages } = open();
    const answer = Promise.withResolvers<LogEntry[]>();
    bridge.answer('logs:get', () => answer.promise);
    tell(entry('before'));
    const loaded = store.load();
    // Both entries arrive after the question, so the store keeps them as live ones. The answer
    // holds 'both' as well, and equal entries have one identity, so it shows once. 'before' came
    // ahead of the question and is taken from the answer alone.
    tell(entry('both'), entry('after'));
    answer.resolve([entry('both'), entry('before')]);
    await loaded;
    expect(messages()).toEqual(['after', 'both', 'before']);
    expect(bridge.payloadsOf('logs:get')).toEqual([{ limit: 500 }]);
  });

  it('adds only what the filters let through, and nothing to a text search', async () => {
    const { store, messages } = open();
    bridge.answer('logs:search', () => [entry('old', 'error')]);
    await store.search({ level: 'warn' });
    tell(entry('quiet'), entry('loud', 'error', 'mail'));
    expect(messages()).toEqual(['loud', 'old']);
    // 'quiet' is an info entry below the asked level, yet its component still counts as known.
    expect([store.streaming(), store.components()]).toEqual([true, ['mail', 'main']]);
    await store.search({ search: 'old' });
    tell(entry('old, too'));
    expect(messages()).toEqual(['old']);
    expect(store.streaming()).toBe(false);
    bridge.answer('logs:export', () => ({ entries: 1 }));
    await store.export();
    expect(bridge.payloadsOf('logs:export')).toEqual([{ search: 'old' }]);
  });

  it('shows the answer to the latest question only', async () => {
    const { store, messages } = open();
    const slow = Promise.withResolvers<LogEntry[]>();
    bridge.answer('logs:get', () => slow.promise);
    bridge.answer('logs:search', () => [entry('found')]);
    const first = store.load();
    await store.search({ search: 'found' });
    slow.resolve([entry('late')]);
    await first;
    expect(messages()).toEqual(['found']);
  });

  it('keeps the newest thousand', () => {
    const { store } = open();
    // A push is oldest first. Reversed and cut to 1000, this one leaves 1199 down to 200.
    tell(...Array.from({ length: 1200 }, (_, index) => entry(`${index}`)));
    expect(store.logs()).toHaveLength(1000);
    expect(store.logs()[0]?.message).toBe('1199');
  });
});
