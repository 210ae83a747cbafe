import type { z } from 'zod';

import { WORKFLOW_SCHEMA_VERSION } from '#shared/engine-defaults';
import type { StepType } from '#shared/step-types';
import type { WorkflowStep, workflowFieldsSchema } from '#shared/workflow/definition';

/** A definition as it is written down: reading it fills in what is absent. */
export type WrittenWorkflow = z.input<typeof workflowFieldsSchema>;

/** For runs whose result people wait for: they see a success themselves. */
export const ONLY_FAILURES = {
  onStart: false,
  onSuccess: false,
  onFailure: true,
  channels: ['desktop'],
} satisfies WrittenWorkflow['notifications'];

/** A built-in workflow. An override replaces a whole field, `notifications` too. */
export function wf(
  id: string,
  name: string,
  description: string,
  steps: WorkflowStep[],
  overrides: Partial<WrittenWorkflow> = {},
): WrittenWorkflow {
  const time = new Date().toISOString();
  return {
    id,
    name,
    description,
    schemaVersion: WORKFLOW_SCHEMA_VERSION,
    workflowVersion: '1.0.0',
    enabled: true,
    createdAt: time,
    updatedAt: time,
    maxRetries: 2,
    continueOnFailure: false,
    executionMode: 'SEQUENTIAL',
    timeoutMinutes: 120,
    notifications: { onStart: false, onSuccess: true, onFailure: true, channels: ['desktop'] },
    contract: { inputs: [], outputs: [] },
    steps,
    ...overrides,
  };
}

export function step(
  id: string,
  order: number,
  name: string,
  type: StepType,
  inputs: Record<string, unknown> = {},
  overrides: Partial<WorkflowStep> = {},
): WorkflowStep {
  return {
    id,
    name,
    description: '',
    order,
    enabled: true,
    type,
    retryCount: 2,
    timeoutSeconds: 300,
    continueOnFailure: false,
    inputs,
    outputs: {},
    metadata: {},
    ...overrides,
  };
}

/** Tells the user on the desktop how a run went. */
export const notify = (id: string, order: number, message: string): WorkflowStep =>
  step(id, order, 'Notify User', 'NOTIFICATION', {
    channels: ['desktop'],
    level: 'success',
    message,
  });
