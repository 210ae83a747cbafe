import type { WorkflowDebugPreview } from '#shared/records/workflow-debug';
import { STEPS } from '#shared/steps/steps';
import { describeObstacles, stepObstacles } from '#shared/workflow/run-obstacles';
import { workflowSchema } from '#shared/workflow/workflow-schema';

import { surroundingsOf } from '../../engine/run-obstacles';
import { debugJson, safeRecord } from './debug-data';
import { findStep } from './find-step';
import { clearFixtures, listFixtures, readFixtures, saveFixture } from './fixtures';
import { captureRun, stepHistory } from './recorded-runs';
import { runStep } from './run-step';

/** Single steps of a workflow, tried out with data that the user keeps for them. */
export const workflowDebugService = {
  list: listFixtures,
  save: saveFixture,
  clear: clearFixtures,
  history: stepHistory,
  capture: captureRun,
  preview: previewStep,
};

/**
 * Runs one step by itself. What the steps before it are taken to give stands in for their results.
 * A step that reaches outside runs only when the user allowed it.
 */
async function previewStep(
  definition: unknown,
  stepId: string,
  context: { readonly input?: unknown; readonly results?: unknown } = {},
  allowExternalExecution = false,
): Promise<WorkflowDebugPreview> {
  const workflow = workflowSchema.parse(definition);
  const { step, earlier } = findStep(workflow, stepId);
  const fixtures = readFixtures(workflow.id);
  const fixture = fixtures.get(stepId);
  const input = safeRecord(context.input ?? fixture?.input ?? {}, 'Preview input');
  const results = safeRecord(context.results ?? fixture?.results ?? {}, 'Preview results');
  debugJson({ input, results });
  for (const { id } of earlier) Object.assign(results, fixtures.get(id)?.pinnedOutput);

  const obstacles = stepObstacles(step, surroundingsOf(workflow.id));
  if (obstacles.length > 0) {
    const error = describeObstacles(obstacles);
    const logs = [`ERROR ${error}`];
    return { mode: 'executed', status: 'failed', outputs: {}, logs, durationMs: 0, error };
  }
  const live = !STEPS[step.type].safeToTry && !STEPS[step.type].hasLanes;
  if (!live || allowExternalExecution) return runStep(step, { workflow, input, results }, live);
  return {
    mode: 'pinned',
    status: 'blocked',
    outputs: fixture?.pinnedOutput ?? {},
    logs: [
      `BLOCKED ${step.type} passed configuration validation. Confirm live execution to run this step with its configured connector, provider, workspace, credentials, and side effects.`,
    ],
    durationMs: 0,
  };
}
