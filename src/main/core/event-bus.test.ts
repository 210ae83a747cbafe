/*
 * Checks how the event bus delivers: first to the listeners in this process, in order of
 * subscription, then to the windows of the installed desktop. The listeners and the fake windows
 * write into shared records, so one comparison covers order, content and who was left out.
 */
import { afterEach, expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { eventBus } from './event-bus';

afterEach(() => installDesktop(undefined));

test('services hear an event before the windows, and one failing window keeps it from no other', () => {
  const desktop = createFakeDesktop();
  installDesktop(desktop);
  const [closed, failing, open] = [1, 2, 3].map(() => desktop.windows.create());
  const heard: unknown[] = [];
  closed!.close();
  // Would leave a trace if the bus still reached a window after it closed.
  closed!.send = () => heard.push('closed');
  // Throws before the last window has its turn, so the loop must survive it.
  failing!.send = () => {
    throw new Error('This window is closing.');
  };
  open!.send = (channel, message) => heard.push([channel, message]);
  const remove = eventBus.on(IPC_EVENTS.themeOsSync, (event) => heard.push(event));

  eventBus.publish(IPC_EVENTS.themeOsSync, 'dark');
  const event = { channel: 'event:theme-os-sync', payload: 'dark', timestamp: expect.any(String) };
  expect(heard).toEqual([event, ['event:theme-os-sync', event]]);

  remove();
  // Without a desktop, publishing still works and reaches no window.
  installDesktop(undefined);
  eventBus.publish(IPC_EVENTS.themeOsSync, 'light');
  expect(heard).toHaveLength(2);
});

test('listeners are called in the order they subscribed, with the same event', () => {
  const first = vi.fn();
  const second = vi.fn();
  eventBus.on(IPC_EVENTS.skillsChanged, first);
  eventBus.on(IPC_EVENTS.skillsChanged, second);
  eventBus.publish(IPC_EVENTS.skillsChanged, { at: 1 });
  // Compares identity: one envelope object is shared, not copied per listener.
  expect(first.mock.calls[0]?.[0]).toBe(second.mock.calls[0]?.[0]);
  expect(first.mock.invocationCallOrder[0]).toBeLessThan(second.mock.invocationCallOrder[0]!);
});
