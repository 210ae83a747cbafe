/*
 * Checks the rhythm of the poller with fake timers and a mocked pollOnce, which records lastError
 * in the database as the poller expects to find it there. Each step counts the polls within some
 * minutes of fake time.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../database/database.fixture';
import { emailTriggerRepo } from '../database/repos/email-trigger-repo';
import { workflowService } from '../workflows/workflow-service';
import { emailPoller } from './email-poller';
import { emailTriggerService } from './email-trigger-service';

useTemporaryDatabase();

const MINUTE = 60_000;

beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2027-01-01') }));
afterEach(() => {
  emailPoller.stop();
  vi.useRealTimers();
});

it('looks less often into a mailbox that fails, until its trigger is changed', async () => {
  workflowService.create(sampleWorkflow([sampleStep('wait', 'DELAY', { duration: 1 })]));
  const { id } = emailTriggerService.create({
    name: 'Mail',
    workflowId: 'sample',
    provider: 'gmail',
    username: 'anna@example.test',
    pollSeconds: 60,
  });
  let lastError: string | null = 'Refused';
  const poll = vi.spyOn(emailTriggerService, 'pollOnce').mockImplementation(async () => {
    emailTriggerRepo.setState(id, { lastError });
    return 0;
  });
  const pollsIn = async (minutes: number) => {
    const before = poll.mock.calls.length;
    await vi.advanceTimersByTimeAsync(minutes * MINUTE);
    return poll.mock.calls.length - before;
  };

  // This polls at once, before pollsIn begins to count. That failure doubles the wait of one
  // minute, so the counted polls come at minutes 2, 6 and 14.
  emailPoller.start();
  // After 2 minutes, after 4 more and after 8 more.
  expect(await pollsIn(14)).toBe(3);
  lastError = null;
  emailTriggerService.update(id, { password: 'right' });
  emailPoller.followChanges();
  expect(await pollsIn(5)).toBe(5);
  // The last poll now lies in the future. The next tick polls all the same, and then one poll a
  // minute follows.
  vi.setSystemTime('2026-12-31');
  expect(await pollsIn(5)).toBe(5);
});
