/*
 * Guards the assembled channel tables against duplicate names and against event names that stray
 * from their keys.
 */
import { expect, it } from 'vitest';

import { ALL_EVENT_CHANNELS, ALL_INVOKE_CHANNELS } from '#shared/all-channels';
import { IPC_EVENTS } from '#shared/channels';

it('names every channel once', () => {
  const all: string[] = [...ALL_INVOKE_CHANNELS, ...ALL_EVENT_CHANNELS];
  expect(new Set(all).size).toBe(all.length);
  expect(all).toEqual(expect.arrayContaining(['app:info', 'event:task-updated']));
});

it('spells each event channel after its key', () => {
  for (const [key, channel] of Object.entries(IPC_EVENTS)) {
    // Each capital becomes a hyphen and its small letter: `taskUpdated` must give
    // `event:task-updated`.
    expect(channel).toBe(`event:${key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`);
  }
});
