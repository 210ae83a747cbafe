import type { WorkflowDebugFixture, WorkflowDebugFixtures } from '#shared/records/workflow-debug';
import { plainText } from '#shared/workflow/json-value';

import { decryptSecret, encryptSecret } from '../../core/crypto';
import { settingsRepo } from '../../database/repos/settings-repo';
import { assertSafeKey, debugJson, safeRecord } from './debug-data';

/** The parts of a fixture as a window sends them. */
export interface FixtureInput {
  readonly input?: unknown;
  readonly results?: unknown;
  readonly pinnedOutput?: unknown;
}

const STORED = 'Stored debug fixtures';

const settingOf = (workflowId: string) => `workflow.debug.v1.${workflowId}`;

/** The fixtures of a workflow by step id. They lie in one encrypted setting. */
export function readFixtures(workflowId: string): Map<string, WorkflowDebugFixture> {
  const stored = settingsRepo.get(settingOf(workflowId));
  if (!stored) return new Map();
  const fixtures: unknown = JSON.parse(decryptSecret(stored));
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

function writeFixtures(
  workflowId: string,
  fixtures: ReadonlyMap<string, WorkflowDebugFixture>,
): void {
  if (fixtures.size === 0) return settingsRepo.remove(settingOf(workflowId));
  const json = debugJson(Object.fromEntries(fixtures));
  settingsRepo.set(settingOf(workflowId), encryptSecret(json));
}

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
  const fixtures = readFixtures(workflowId);
  const count = fixtures.size;
  if (stepId === undefined) fixtures.clear();
  else fixtures.delete(stepId);
  const cleared = count - fixtures.size;
  if (cleared > 0) writeFixtures(workflowId, fixtures);
  return { cleared };
}
