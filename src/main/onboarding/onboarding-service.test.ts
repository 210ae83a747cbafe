/*
 * Checks the stored state of the onboarding: its way from the first choice to the end, the reading
 * of damaged data, and the installing of samples. State goes through the real settings storage in
 * a temporary database; only the adding of knowledge documents is replaced, so that it can fail or
 * succeed on demand.
 */
import { expect, test, vi } from 'vitest';

import { useTemporaryDatabase } from '../database/database.fixture';
import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { knowledgeService } from '../knowledge/knowledge-service';
import { onboardingService } from './onboarding-service';

useTemporaryDatabase();

/**
 * The state when nothing usable is stored, and again after a reset.
 */
const fresh = {
  schemaVersion: 1,
  progress: 'not_started',
  role: null,
  sampleDataInstalled: false,
  downloadDefaultModelApproved: true,
  updatedAt: null,
  completedAt: null,
};

test('goes from the first choice to the end, and begins again', async () => {
  expect(onboardingService.status()).toEqual(fresh);
  expect(onboardingService.saveRole('support')).toMatchObject({ progress: 'in_progress' });
  // Skipping keeps the role chosen before.
  expect(onboardingService.skip()).toMatchObject({ role: 'support', progress: 'skipped' });
  expect(onboardingService.saveRole('finance').completedAt).toBeNull();
  const done = await onboardingService.complete({
    role: 'developer',
    installSampleData: false,
    downloadDefaultModelApproved: false,
  });
  expect(done).toMatchObject({ role: 'developer', downloadDefaultModelApproved: false });
  expect(done.completedAt).toBe(done.updatedAt);
  expect(onboardingService.status()).toEqual(done);
  expect(onboardingService.reset()).toEqual(fresh);
});

// Covers JSON with unknown values, JSON that is no object, and text that does not parse. In the
// first case the valid sampleDataInstalled is dropped along with the rest.
test.each([
  '{"role":"designer","progress":"paused","sampleDataInstalled":true,"updatedAt":7}',
  'null',
  'no JSON',
])('%s reads as a fresh start', (stored) => {
  settingsRepo.set('onboarding.state.v1', stored);
  expect(onboardingService.status()).toEqual(fresh);
});

test('samples that fail keep the end open; those that are installed come once', async () => {
  const add = vi.spyOn(knowledgeService, 'add');
  const complete = () => onboardingService.complete({ role: 'personal', installSampleData: true });
  add.mockRejectedValueOnce(new Error('No space.'));
  await expect(complete()).rejects.toThrow('No space.');
  // The failed attempt must leave no trace, not even the role, so that it can be repeated.
  expect(onboardingService.status()).toEqual(fresh);

  const stored = { id: 'KD1', title: 'A sample', source: 'manual' } as const;
  // Clearing forgets the call that failed, so the list at the end holds only what came after it.
  add.mockClear().mockResolvedValue(knowledgeRepo.createDocument(stored, []));
  expect((await complete()).sampleDataInstalled).toBe(true);
  // Completing again must add nothing: the three titles below are the calls of both attempts
  // together.
  await complete();
  expect(add.mock.calls.map(([{ title }]) => title)).toEqual([
    'Orvane Return Policy',
    'API Naming Standard',
    'Support Brand Voice',
  ]);
});
