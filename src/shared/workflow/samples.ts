import type { StepType } from '#shared/step-types';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import type { JsonRecord } from '#shared/workflow/json-value';

/** Small workflows for tests. */

/** A step whose id and name are the same, so that messages can be read at a glance. */
export function sampleStep(
  id: string,
  type: StepType,
  inputs: JsonRecord = {},
  more: Partial<WorkflowStep> = {},
): WorkflowStep {
  return {
    id,
    name: id,
    description: '',
    order: 1,
    enabled: true,
    type,
    timeoutSeconds: 300,
    continueOnFailure: false,
    inputs,
    outputs: {},
    metadata: {},
    ...more,
  };
}

/** The steps are numbered in their order, unless they bring another number than 1. */
export function sampleWorkflow(
  steps: readonly WorkflowStep[],
  more: Partial<WorkflowDefinition> = {},
): WorkflowDefinition {
  return {
    id: 'sample',
    name: 'Sample',
    description: '',
    category: 'General',
    schemaVersion: '1.0.0',
    workflowVersion: '1.0.0',
    enabled: true,
    createdAt: '2026-01-01T00:00:00.000Z',
    updatedAt: '2026-01-01T00:00:00.000Z',
    maxRetries: 3,
    continueOnFailure: false,
    executionMode: 'SEQUENTIAL',
    timeoutMinutes: 120,
    notifications: { onStart: false, onSuccess: true, onFailure: true, channels: [] },
    contract: { inputs: [], outputs: [] },
    variables: {},
    steps: steps.map((step, index) => ({ ...step, order: index + 1 })),
    ...more,
  };
}
