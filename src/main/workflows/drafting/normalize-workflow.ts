import { WORKFLOW_SCHEMA_VERSION } from '#shared/engine-defaults';
import { NOTIFICATION_CHANNELS } from '#shared/notification-channels';
import { startOf } from '#shared/text/start-of';
import {
  type NotificationConfig,
  workflowContractSchema,
  type WorkflowStep,
} from '#shared/workflow/definition';
import { flagOf, isOneOf, textOf, wholeNumberOf } from '#shared/workflow/drafting/loose-values';
import type { WorkflowDraft } from '#shared/workflow/drafting/workflow-draft';
import { isRecord, recordOf } from '#shared/workflow/json-value';
import { allSteps } from '#shared/workflow/step-tree';
import { workflowVariablesSchema } from '#shared/workflow/variables';

import { Id } from '../../core/ids';
import { normalizeSteps } from './normalize-steps';
import { pruneUnknownDependencies, uniquifyResultKeys } from './untangle-steps';

/**
 * Makes a complete definition of whatever a model answered when it was asked for a workflow. Every
 * field gets a value in range; whether the steps make sense together is for the validation to say.
 * `previous` are the steps of the workflow that the model was to change.
 */
export function normalizeGeneratedWorkflow(
  raw: unknown,
  prompt: string,
  previous?: readonly WorkflowStep[],
): WorkflowDraft {
  const given = recordOf(unwrapWorkflow(raw));
  const knownIds = new Set(allSteps(previous ?? []).map(({ id }) => id));
  const steps = normalizeSteps(given.steps, knownIds);
  // In a workflow that was changed, one that leads nowhere any more is a fault to be mended.
  if (!previous) pruneUnknownDependencies(steps);
  uniquifyResultKeys(steps);
  const time = new Date().toISOString();
  const mode = textOf(given.executionMode).toUpperCase();
  return {
    id: Id.workflow(),
    name: textOf(given.name).trim() || deriveName(prompt),
    description: textOf(given.description),
    schemaVersion: WORKFLOW_SCHEMA_VERSION,
    workflowVersion: '1.0.0',
    enabled: given.enabled !== false,
    createdAt: time,
    updatedAt: time,
    maxRetries: wholeNumberOf(given.maxRetries, 0, 20) ?? 3,
    continueOnFailure: given.continueOnFailure === true,
    executionMode: mode === 'PARALLEL' || mode === 'DAG' ? mode : 'SEQUENTIAL',
    timeoutMinutes: wholeNumberOf(given.timeoutMinutes, 1, 1440) ?? 120,
    notifications: normalizeNotifications(given.notifications),
    contract: workflowContractSchema.safeParse(given.contract).data ?? { inputs: [], outputs: [] },
    variables: workflowVariablesSchema.safeParse(given.variables).data ?? {},
    steps,
  };
}

/** Some models put the definition into an object around it. */
export function unwrapWorkflow(answer: unknown): unknown {
  return isRecord(answer) ? (answer.workflow ?? answer) : answer;
}

const MAX_WORDS = 6;
const MAX_NAME = 60;

function deriveName(prompt: string): string {
  const name = prompt.trim().split(/\s+/, MAX_WORDS).join(' ') || 'Generated Workflow';
  return name.length > MAX_NAME ? `${startOf(name, MAX_NAME - 3)}…` : name;
}

function normalizeNotifications(raw: unknown): NotificationConfig {
  const given = recordOf(raw);
  const names = Array.isArray(given.channels) ? given.channels : [];
  const channels = names
    .map((name) => textOf(name).toLowerCase())
    .filter((name) => isOneOf(NOTIFICATION_CHANNELS, name));
  return {
    onStart: flagOf(given.onStart, false),
    onSuccess: flagOf(given.onSuccess, true),
    onFailure: flagOf(given.onFailure, true),
    channels: channels.length > 0 ? [...new Set(channels)] : ['desktop'],
  };
}
