/*
 * Creates the definition that a new workflow starts from, with default settings and one enabled AI
 * step. Each call gives a new object with its own random id, while the id of the step is the same
 * each time.
 */
import { WORKFLOW_SCHEMA_VERSION } from '#shared/engine-defaults';
import type { WorkflowDefinition } from '#shared/workflow/definition';

export const newWorkflowId = (): string => crypto.randomUUID();

/** What the editor of a new workflow begins with. */
export function newWorkflow(): WorkflowDefinition {
  // Taken once, so that createdAt and updatedAt are exactly equal in a new definition.
  const time = new Date().toISOString();
  return {
    id: newWorkflowId(),
    name: 'New Workflow',
    description: '',
    category: 'General',
    schemaVersion: WORKFLOW_SCHEMA_VERSION,
    workflowVersion: '1.0.0',
    enabled: true,
    createdAt: time,
    updatedAt: time,
    maxRetries: 3,
    continueOnFailure: false,
    executionMode: 'SEQUENTIAL',
    timeoutMinutes: 120,
    notifications: { onStart: false, onSuccess: true, onFailure: true, channels: ['desktop'] },
    contract: { inputs: [], outputs: [] },
    variables: {},
    steps: [
      {
        id: 'step-1',
        name: 'Analyse Requirement',
        description: '',
        order: 1,
        enabled: true,
        type: 'AI_PROMPT_ANALYSIS',
        retryCount: 3,
        timeoutSeconds: 300,
        continueOnFailure: false,
        inputs: {},
        outputs: {},
        metadata: {},
      },
    ],
  };
}
