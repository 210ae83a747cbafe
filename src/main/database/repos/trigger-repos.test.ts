/*
 * Checks the stored triggers of workflows: schedules, webhooks and mailboxes. The tests write
 * through a repository, move a faked clock by one second and read back, so that START or LATER in
 * a timestamp tells whether a call counted as a change. They also pin down which fields stay
 * hidden from ordinary records and how damaged or older data is read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { getRawDb } from '../client';
import { useTemporaryDatabase } from '../database.fixture';
import { emailTriggerRepo, normalizeEmailReferenceFiles } from './email-trigger-repo';
import { scheduleRepo } from './schedule-repo';
import { webhookTriggerRepo } from './webhook-trigger-repo';

useTemporaryDatabase();

const START = '2026-01-01T00:00:00.000Z';
const LATER = '2026-01-01T00:00:01.000Z';

beforeEach(() => {
  // Only Date is faked; timers such as setTimeout stay real, so asynchronous work cannot hang on a
  // stopped clock.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(START) });
});
afterEach(() => {
  vi.useRealTimers();
});

test('a schedule keeps its attachments until others replace them', () => {
  const schedule = {
    id: 'a',
    name: 'Daily',
    workflowId: 'WF1',
    scheduleType: 'DAILY',
    cronExpression: '0 9 * * *',
    timezone: 'Europe/Paris',
    enabled: true,
  } as const;
  const attachments = [{ name: 'n', mimeType: 'm', size: 1, kind: 'file' }] as const;
  expect(scheduleRepo.create(schedule)).toMatchObject({ attachments: [], approvalMode: null });

  scheduleRepo.update('a', { attachments, approvalMode: 'review' });
  vi.advanceTimersByTime(1000);
  // This patch names neither attachments nor approval mode, so both must survive from the update
  // before.
  const updated = scheduleRepo.update('a', { enabled: false, lastExecution: LATER });

  expect(updated).toMatchObject({ attachments, approvalMode: 'review', updatedAt: LATER });
  expect(scheduleRepo.list()).toEqual([updated]);
  expect(scheduleRepo.listEnabled()).toEqual([]);
  expect(scheduleRepo.update('b', { enabled: true })).toBeNull();
  // Written past the repository to plant values it has to cope with: an unknown approval mode
  // reads as null and broken JSON as an empty list, instead of an error.
  getRawDb().exec("UPDATE schedules SET approval_mode = 'other', attachments_json = '{'");
  expect(scheduleRepo.get('a')).toMatchObject({ approvalMode: null, attachments: [] });
});

test('a webhook is found by its exact token and never shows its credentials', () => {
  const created = webhookTriggerRepo.create({
    id: 'a',
    name: 'Chat',
    provider: 'slack',
    secret: 'abc',
    workflowId: 'WF1',
    enabled: true,
    promptTemplate: null,
    payloadPaths: { text: 'event.text' },
    credentialsEnc: 'token',
  });

  expect(webhookTriggerRepo.getBySecret('abc')).toEqual(created);
  // The lookup respects letter case, so 'ABC' does not find the webhook stored with 'abc'.
  expect(webhookTriggerRepo.getBySecret('ABC')).toBeNull();
  expect(created.payloadPaths).toEqual({ text: 'event.text' });
  expect(created).not.toHaveProperty('credentialsEnc');
  expect(webhookTriggerRepo.getCredentials('a')).toBe('token');

  vi.advanceTimersByTime(1000);
  // Being triggered moves lastTriggeredAt only; updatedAt stays at START.
  webhookTriggerRepo.touch('a');
  expect(webhookTriggerRepo.get('a')).toMatchObject({ lastTriggeredAt: LATER, updatedAt: START });
  webhookTriggerRepo.setCredentials('a', null);
  expect(webhookTriggerRepo.hasCredentials('a')).toBe(false);
  expect(webhookTriggerRepo.update('a', { payloadPaths: null })).toMatchObject({
    payloadPaths: null,
    updatedAt: LATER,
  });
});

test('a mailbox is read from where it stands, and polling does not count as a change', () => {
  const created = emailTriggerRepo.create({
    id: 'a',
    name: 'Mail',
    workflowId: 'WF1',
    enabled: true,
    provider: 'imap',
    host: 'mail.example.org',
    port: 993,
    secure: true,
    username: 'me',
    passwordEnc: 'token',
    folder: 'INBOX',
    filterFrom: '',
    filterSubject: '',
    dateFrom: null,
    dateTo: null,
    attachmentPath: '/a, /b',
    referenceFilesJson: null,
    pollSeconds: 60,
  });
  expect(created).toMatchObject({ hasPassword: true, secure: true, lastError: null });
  // The password and the reading position are left out of the ordinary record, which merely says
  // that a password exists. They are read through getRow, where a new mailbox starts with lastUid
  // -1.
  for (const hidden of ['passwordEnc', 'lastUid', 'uidValidity'])
    expect(created).not.toHaveProperty(hidden);
  expect(emailTriggerRepo.getRow('a')).toMatchObject({ passwordEnc: 'token', lastUid: -1 });

  vi.advanceTimersByTime(1000);
  // Polling saves its position and error without touching updatedAt. The later edit moves
  // updatedAt to LATER and keeps the error.
  emailTriggerRepo.setState('a', { lastUid: 7, lastError: 'Refused' });
  expect(emailTriggerRepo.getRow('a')).toMatchObject({ lastUid: 7, updatedAt: START });
  expect(emailTriggerRepo.update('a', { passwordEnc: null, enabled: false })).toMatchObject({
    hasPassword: false,
    lastError: 'Refused',
    updatedAt: LATER,
  });
  expect(emailTriggerRepo.listEnabled()).toEqual([]);
  expect(emailTriggerRepo.list()).toHaveLength(1);
});

// Entries of the JSON list are trimmed, and those without a path are dropped. If none remains, or
// the JSON is broken, the older path text is split at commas and line breaks. Blank pieces do not
// count in the numbering: '/a,\n , /b' gives cvPath and referenceFile2.
test.each([
  [
    '[{"variableName":" cv ","path":" /a "},{"variableName":"x","path":""},null]',
    '/old',
    ['cv /a'],
  ],
  [
    '[{"variableName":"x","path":" "}]',
    '/a,\n , /b\r\n/c',
    ['cvPath /a', 'referenceFile2 /b', 'referenceFile3 /c'],
  ],
  ['{"variableName":"x"}', null, []],
  ['[', '/a', ['cvPath /a']],
])('reference files of %j and %j', (json, attachmentPath, expected) => {
  const files = normalizeEmailReferenceFiles(json, attachmentPath);
  expect(files.map(({ variableName, path }) => `${variableName} ${path}`)).toEqual(expected);
});
