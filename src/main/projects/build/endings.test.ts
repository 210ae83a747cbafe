/*
 * Checks against a temporary database that the endings of attempts and builds leave spec, project
 * and trace in agreement. Each test starts a build with one spec, ends it through endAttempt or
 * endBuild, and reads the stored rows back. Between them they cover an attempt that takes its
 * build along, a write that fails halfway, and a normal finish.
 */
import { expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../../core/event-bus';
import { getRawDb } from '../../database/client';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { agentRunObservatoryService as observatory } from '../../observability/agent-run-observatory-service';
import { endAttempt, endBuild } from './endings';

useTemporaryDatabase();

function startBuild() {
  const { id: projectId } = projectRepo.create({ name: 'Shop', workspaceRoot: '/shop' });
  // Set to running so that the tests can tell a project that was rolled back from one that was
  // ended.
  projectRepo.update(projectId, { status: 'running' });
  const file = { fileName: 'specs/01-a.md', title: 'A', specOrder: 0 };
  const { id: specId } = projectSpecRepo.create({ projectId, ...file });
  const traceRunId = observatory.startRun({ scopeType: 'project', scopeId: projectId });
  return { build: { projectId, traceRunId }, specId };
}

test('an attempt that ends its build says the same of spec, project and trace', () => {
  const { build, specId } = startBuild();
  const told: unknown[] = [];
  const stop = eventBus.on(IPC_EVENTS.projectUpdated, ({ payload }) => told.push(payload));
  endAttempt(build, specId, 'toolMissing', { message: 'Install npm.' });
  stop();
  // Exactly one project event is expected, and its payload must equal the row as stored after the
  // ending.
  expect(told).toEqual([projectRepo.get(build.projectId)]);
  expect(projectSpecRepo.get(specId)).toMatchObject({
    status: 'paused',
    assuranceStatus: 'blocked',
    errorMessage: 'Install npm.',
  });
  expect(projectRepo.get(build.projectId)).toMatchObject({
    status: 'paused',
    statusReason: 'environment',
    statusDetail: 'Install npm.',
  });
  expect(observatory.detail(build.traceRunId)).toMatchObject({
    status: 'cancelled',
    failureMessage: 'Install npm.',
  });
});

test('an ending that cannot be written whole leaves everything as it was', () => {
  const { build, specId } = startBuild();
  // finishRun is called inside the transaction, after the spec's new status has been stored.
  // Throwing here proves that the write already made is undone: the spec is 'queued' again, not
  // 'paused'.
  const finishing = vi.spyOn(observatory, 'finishRun').mockImplementation(() => {
    throw new Error('The disk is full');
  });
  // The error must also reach the caller, not be swallowed by the rollback.
  expect(() => endAttempt(build, specId, 'toolMissing', { message: null })).toThrow('disk');
  finishing.mockRestore();
  expect(projectSpecRepo.get(specId)).toMatchObject({ status: 'queued' });
  expect(projectRepo.get(build.projectId)).toMatchObject({ status: 'running' });
});

test('a built spec is done, and a finished project needs no explanation', () => {
  const { build, specId } = startBuild();
  // Gives the spec a stale reason first, so that the null expected below shows that building
  // cleared it.
  getRawDb().exec("UPDATE project_specs SET stale_reason = 'Edited'");
  endAttempt(build, specId, 'built', { message: null, builtHash: 'h' });
  // The 'built' ending does not end the build, so that takes a call of its own. The message is
  // passed on purpose: a completed project must still have no status detail.
  endBuild(build, 'completed', { message: 'All is well' });
  expect(projectSpecRepo.get(specId)).toMatchObject({
    status: 'done',
    builtHash: 'h',
    staleReason: null,
    builtAt: expect.any(String),
  });
  expect(projectRepo.get(build.projectId)).toMatchObject({
    status: 'completed',
    statusDetail: null,
  });
});
