import { expect, it } from 'vitest';

import { ALL_EVENT_CHANNELS, ALL_INVOKE_CHANNELS, IPC_EVENTS } from '#shared/channels';

it('names every channel once, in order', () => {
  expect(ALL_INVOKE_CHANNELS).toHaveLength(484);
  expect(ALL_INVOKE_CHANNELS[0]).toBe('app:info');
  expect(ALL_INVOKE_CHANNELS.at(-1)).toBe('project:observabilityModelHistory');
  expect(ALL_EVENT_CHANNELS).toHaveLength(49);
  expect(new Set<string>([...ALL_INVOKE_CHANNELS, ...ALL_EVENT_CHANNELS]).size).toBe(484 + 49);
});

it('spells each event channel after its key', () => {
  for (const [key, channel] of Object.entries(IPC_EVENTS)) {
    expect(channel).toBe(`event:${key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`);
  }
});
