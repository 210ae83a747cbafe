import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, it } from 'vitest';

import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../database/database.fixture';
import { auditRepo } from '../database/repos/audit-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { workflowPromotionService } from '../workflows/promotion/promotion-service';
import { workflowService } from '../workflows/workflow-service';
import { configurationReviewService } from './review-service';
import { configurationReviewStore } from '../workflows/promotion/review-store';

const data = useTemporaryDatabase();
const ID = 'team/report 1';

let repository: string;
const git = (...command: string[]) =>
  execFileSync('git', command, { cwd: repository, encoding: 'utf8' }).trim();

beforeEach(() => {
  repository = mkdtempSync(join(data, 'reviews-'));
  git('init', '--quiet', '--initial-branch=trunk');
  workflowService.create(
    sampleWorkflow([sampleStep('wait', 'DELAY', { seconds: 1 })], { id: ID, name: 'Report' }),
  );
});

const submit = (target: 'test' | 'production' = 'production', repositoryPath = repository) =>
  configurationReviewService.create({
    workflowId: ID,
    target,
    title: '  First \n release ',
    repositoryPath,
  });

const edit = () => workflowService.update(ID, { ...workflowService.get(ID), description: 'New' });

it('lets a release into production once exactly that release is approved', async () => {
  git('remote', 'add', 'backup', 'https://example.net/b.git');
  git('remote', 'add', 'origin', 'https://ada:hunter2@example.org/reviews.git');
  configurationReviewService.setPolicy({
    productionReview: 'required',
    repositoryPath: ` ${repository} `,
  });
  const promote = (target: 'development' | 'test' | 'production') =>
    workflowPromotionService.promote({ workflowId: ID, target, approved: true });
  promote('development');
  promote('test');
  const refused =
    'Production promotion requires an approved Git-backed review for this exact fingerprint.';
  expect(() => promote('production')).toThrow(refused);

  // Both targets of one release have their own file.
  mkdirSync(join(repository, 'docs'));
  const forTest = await submit('test', join(repository, 'docs'));
  const review = await submit('production', '');
  const folder = '.orvane/reviews/team-report-1';
  expect(forTest.git.artifactPath).toBe(`${folder}/${review.fingerprint}.json`);
  expect(review).toMatchObject({
    id: expect.stringMatching(/^CR\d{12}$/),
    title: 'First release',
    state: 'open',
    author: { displayName: 'Local user', email: '' },
    git: {
      repositoryRoot: repository,
      branch: 'trunk',
      commitSha: git('rev-parse', 'HEAD'),
      artifactPath: `${folder}/${review.fingerprint}-production.json`,
      remoteUrl: 'https://example.org/reviews.git',
      cleanBeforeCommit: true,
    },
  });
  expect(git('log', '-1', '--format=%an <%ae> %s', '--name-only').split('\n')).toEqual([
    'Orvane Bot <bot@orvane.invalid> review(team-report-1): First release',
    '',
    review.git.artifactPath,
  ]);
  expect(git('status', '--porcelain')).toBe('');
  const manifest = readFileSync(join(repository, review.git.artifactPath), 'utf8');
  expect(manifest).toMatch(/^\{\n {2}"schemaVersion": 1,\n {2}"reviewId": "CR.*\}\n$/s);
  expect(JSON.parse(manifest).artifacts[0]).not.toHaveProperty('change');

  const { id, fingerprint: expectedFingerprint } = review;
  const decide = (decision: 'approve' | 'request-changes') =>
    configurationReviewService.decide({ id, decision, note: ' Fine ', expectedFingerprint });
  decide('request-changes');
  expect(() => promote('production')).toThrow(refused);
  await expect(submit()).rejects.toThrow('An active review already exists');
  expect(decide('approve')).toMatchObject({
    state: 'approved',
    votes: [{ decision: 'approve', note: 'Fine' }, { decision: 'request-changes' }],
  });
  expect(auditRepo.list(1)[0]).toMatchObject({ action: 'Configuration Review Approved' });
  expect(workflowPromotionService.preview(ID, 'production')).toMatchObject({
    reviewRequired: true,
    reviewApproved: true,
    reviewRequestId: id,
  });
  promote('production');

  edit();
  const { requests } = configurationReviewService.status(ID);
  expect(requests.map(({ stale }) => stale)).toEqual([true, true]);
  const { fingerprint, reviewApproved } = workflowPromotionService.preview(ID, 'production');
  expect(reviewApproved).toBe(false);
  expect(() =>
    configurationReviewService.decide({
      id,
      decision: 'approve',
      expectedFingerprint: fingerprint,
    }),
  ).toThrow('This review is stale because the workflow fingerprint changed.');
});

it.each<[fault: string, arrange: () => string, message: string]>([
  ['no folder', () => ' ', 'Choose a clean Git repository'],
  ['a missing folder', () => join(repository, 'none'), 'repository does not exist.'],
  ['no repository', () => data, 'The selected folder is not a Git repository.'],
  [
    'a file of the user',
    () => (writeFileSync(join(repository, 'draft.txt'), ''), repository),
    'The review repository must be clean',
  ],
  [
    'a link out of the repository',
    () => {
      symlinkSync(data, join(repository, '.orvane'));
      git('add', '.');
      git('-c', 'user.name=A', '-c', 'user.email=a@example.org', 'commit', '-qm', 'Link');
      return repository;
    },
    'Resolved review artifact escaped the repository root.',
  ],
  [
    'a hook that refuses',
    () => {
      const hook = join(repository, '.git/hooks/pre-commit');
      writeFileSync(hook, '#!/bin/sh\necho "Not on a Friday." >&2\nexit 1\n', { mode: 0o755 });
      return repository;
    },
    'Could not create the scoped Git review commit: Not on a Friday.',
  ],
])('commits nothing with %s', async (_, arrange, message) => {
  const folder = arrange();
  const before = git('status', '--porcelain');
  await expect(submit('test', folder)).rejects.toThrow(message);
  expect(git('status', '--porcelain')).toBe(before);
  expect(configurationReviewService.status().requests).toEqual([]);
});

it('commits a review once when it is submitted twice at once', async () => {
  const reviews = await Promise.allSettled([submit(), submit()]);
  expect(reviews.map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
  expect(git('status', '--porcelain')).toBe('');
});

it('keeps the newest 200 reviews, and leaves alone what it cannot read', async () => {
  const review = await submit();
  for (let count = 1; count <= 200; count++) {
    configurationReviewStore.add({ ...review, id: `CR${count}`, fingerprint: `${count}` });
  }
  const reviews = configurationReviewStore.list();
  expect([reviews.length, reviews[0]?.id, reviews.at(-1)?.id]).toEqual([200, 'CR200', 'CR1']);
  expect(() => configurationReviewService.comment({ id: review.id, body: 'Hello' })).toThrow(
    'Configuration review not found.',
  );

  settingsRepo.set('configuration.reviews.v1', '{}');
  expect(() => configurationReviewStore.add(review)).toThrow(
    'Configuration review history is unreadable.',
  );
  settingsRepo.set('configuration.review.policy.v1', '{');
  expect(() =>
    configurationReviewService.setPolicy({ productionReview: 'optional', repositoryPath: '' }),
  ).toThrow('Configuration review policy is unreadable.');
  expect(settingsRepo.get('configuration.review.policy.v1')).toBe('{');
});
