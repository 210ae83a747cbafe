/*
 * Checks how audit events are stored, how listeners hear of them and how the person at the machine
 * is named, against a temporary database. Listeners are called in microtasks, so the tests wait
 * for a `setImmediate` turn before they look at what was heard.
 */
import { expect, test } from 'vitest';

import { accountIdentity } from '../core/account';
import { logBuffer } from '../core/log-buffer';
import { useTemporaryDatabase } from '../database/database.fixture';
import { currentActor, listAudit, onAuditRecorded, recordAudit } from './audit';

useTemporaryDatabase();

test('an event is stored with its defaults and its values as text', () => {
  // An object that holds itself cannot become JSON, so the stored value has to be what `String`
  // makes of it.
  const loop: { self?: unknown } = {};
  loop.self = loop;
  recordAudit({ action: 'Task Created' });
  recordAudit({
    action: 'Task Renamed',
    actor: 'ada',
    source: 'tasks',
    oldValue: 'a',
    newValue: 3,
  });
  recordAudit({ action: 'Task Moved', oldValue: { at: 1 }, newValue: loop });

  const stored = { id: expect.stringMatching(/^AE\d{12}$/), timestamp: expect.any(String) };
  const defaults = { ...stored, actor: 'system', source: 'main', oldValue: null, newValue: null };
  // The list runs from newest to oldest, the reverse of the order of recording.
  expect(listAudit()).toEqual([
    { ...defaults, action: 'Task Moved', oldValue: '{"at":1}', newValue: '[object Object]' },
    {
      ...stored,
      action: 'Task Renamed',
      actor: 'ada',
      source: 'tasks',
      oldValue: 'a',
      newValue: '3',
    },
    { ...defaults, action: 'Task Created' },
  ]);
  expect(listAudit(1)).toHaveLength(1);
});

test('every listener hears of an event after the caller has gone on, whatever another does', async () => {
  const heard: unknown[] = [];
  // The first listener throws at once and the second returns a promise that rejects; these are
  // caught in different places and logged with different messages. The third is added last, to
  // show that neither failure keeps the event from it.
  const remove = [
    onAuditRecorded(() => {
      throw new Error('No room.');
    }),
    onAuditRecorded(async () => {
      throw new Error('No network.');
    }),
    onAuditRecorded((event) => void heard.push(event)),
  ];
  const event = recordAudit({ action: 'Task Created' });
  // Nothing is heard yet, since microtasks cannot run before this synchronous stretch ends.
  expect(heard).toEqual([]);
  await new Promise(setImmediate);
  expect(heard).toEqual([event]);
  const warnings = logBuffer.all().filter(({ level }) => level === 'warn');
  expect(warnings.map(({ message, meta }) => [message, meta])).toEqual([
    ['Audit listener failed to accept an event', { error: 'No room.' }],
    ['Audit listener rejected an event', { error: 'No network.' }],
  ]);

  remove.forEach((end) => end());
  recordAudit({ action: 'Task Removed' });
  await new Promise(setImmediate);
  // Still the one event from before: the second was recorded after the listeners were removed.
  expect(heard).toHaveLength(1);
});

test('the person at this machine is named by the account', () => {
  expect(currentActor()).toBe('Local user (not signed in)');
  accountIdentity.set({ email: 'ada@example.org', displayName: 'Ada' });
  expect(currentActor()).toBe('ada@example.org');
  // The identity is held outside the test, so it is cleared for whatever runs next.
  accountIdentity.set(undefined);
});
