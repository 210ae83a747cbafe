import type { WorkflowDebugFixture, WorkflowDebugFixtures } from '#shared/records/workflow-debug';
import { plainText } from '#shared/workflow/json-value';

import { decryptSecret, encryptSecret } from '../../core/crypto';
import { createLogger } from '../../core/logger';
import { settingsRepo } from '../../database/repos/settings-repo';
import { MAX_BYTES, assertSafeKey, debugJson, safeRecord } from './debug-data';

/** The parts of a fixture as a window sends them. */
export interface FixtureInput {
  readonly input?: unknown;
  readonly results?: unknown;
  readonly pinnedOutput?: unknown;
}

const log = createLogger('workflow-debug');

const STORED = 'Stored debug fixtures';

const settingOf = (workflowId: string) => `workflow.debug.v1.${workflowId}`;

/** The fixtures of a workflow by step id. They lie in one encrypted setting. */
export function readFixtures(workflowId: string): Map<string, WorkflowDebugFixture> {
  const stored = settingsRepo.get(settingOf(workflowId));
  if (!stored) return new Map();
  const fixtures = readStored(stored);
  debugJson(fixtures);
  return new Map(
    Object.entries(Object(fixtures)).map(([stepId, fixture]) => {
      assertSafeKey(stepId, STORED);
      const { input, results, pinnedOutput, updatedAt } = Object(fixture);
      return [
        stepId,
        {
          input: safeRecord(input, STORED),
          results: safeRecord(results, STORED),
          ...(pinnedOutput !== undefined && { pinnedOutput: safeRecord(pinnedOutput, STORED) }),
          updatedAt: plainText(updatedAt),
        },
      ];
    }),
  );
}

function readStored(stored: string): unknown {
  try {
    return JSON.parse(decryptSecret(stored));
  } catch (cause) {
    throw new Error(
      'The debug data that is saved for this workflow can no longer be read. Clear all of it in the workflow debugger to go on.',
      { cause },
    );
  }
}

function writeFixtures(
  workflowId: string,
  fixtures: ReadonlyMap<string, WorkflowDebugFixture>,
): void {
  if (fixtures.size === 0) return settingsRepo.remove(settingOf(workflowId));
  const json = debugJson(Object.fromEntries(fixtures));
  settingsRepo.set(settingOf(workflowId), encryptSecret(json));
}

/** How many bytes of JSON can still be kept for the workflow. */
export const roomFor = (workflowId: string): number =>
  MAX_BYTES - Buffer.byteLength(debugJson(listFixtures(workflowId)));

export const listFixtures = (workflowId: string): WorkflowDebugFixtures =>
  Object.fromEntries(readFixtures(workflowId));

/** Replaces the whole fixture of the step. */
export function saveFixture(
  workflowId: string,
  stepId: string,
  { input, results, pinnedOutput }: FixtureInput,
): WorkflowDebugFixture {
  assertSafeKey(stepId, 'Debug data');
  const fixture = {
    input: safeRecord(input ?? {}, 'Debug input'),
    results: safeRecord(results ?? {}, 'Debug results'),
    ...(pinnedOutput !== undefined && { pinnedOutput: safeRecord(pinnedOutput, 'Pinned output') }),
    updatedAt: new Date().toISOString(),
  };
  writeFixtures(workflowId, readFixtures(workflowId).set(stepId, fixture));
  return fixture;
}

/** Removes the fixture of one step, or all of the workflow, and tells how many there were. */
export function clearFixtures(workflowId: string, stepId?: string): { readonly cleared: number } {
  if (stepId === undefined) return { cleared: clearAll(workflowId) };
  const fixtures = readFixtures(workflowId);
  const isCleared = fixtures.delete(stepId);
  if (isCleared) writeFixtures(workflowId, fixtures);
  return { cleared: isCleared ? 1 : 0 };
}

/** The only way on when they cannot be read, and so not be counted either. */
function clearAll(workflowId: string): number {
  let count = 0;
  try {
    count = readFixtures(workflowId).size;
  } catch (error) {
    log.warn('Cleared debug fixtures that could not be read', { workflowId, error });
  }
  settingsRepo.remove(settingOf(workflowId));
  return count;
}
