/*
 * Checks that the desktop in memory hands a command to its handler together with the sending
 * window, and that a window can refuse a quit.
 */
import { expect, it } from 'vitest';

import { IPC } from '#shared/channels';

import { createFakeDesktop } from './fake-desktop';

const [channel] = Object.values(IPC.settings);

it('answers a command as the window that sent it', async () => {
  const fake = createFakeDesktop();
  const window = fake.windows.create();
  fake.commands.handle(channel!, async (payload, sender) => [payload, sender.window.id]);
  expect(await fake.play.command(channel!, 'hello', { window })).toEqual(['hello', window.id]);
});

it('quits only when neither the application nor a window refuses', () => {
  const fake = createFakeDesktop();
  const window = fake.windows.create();
  const keepOpen = window.onClosing((closing) => closing.refuse());
  fake.app.quit();
  expect([window.closed, fake.app.ended]).toEqual([false, undefined]);

  // Calling what `onClosing` returned takes the listener away, so the second quit meets no refusal
  // and ends with 0.
  keepOpen();
  fake.app.quit();
  expect([window.closed, fake.app.ended]).toEqual([true, 0]);
});
