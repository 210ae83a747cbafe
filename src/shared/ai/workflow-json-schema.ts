/**
 * The rough shape of a workflow, for models that can be held to one. It is no validation: what
 * comes back is normalised and checked like any other definition.
 */

const TEXT = { type: 'string' } as const;
const NUMBER = { type: 'number' } as const;
const FLAG = { type: 'boolean' } as const;
const ANY_OBJECT = { type: 'object' } as const;

export const WORKFLOW_STEP_JSON_SCHEMA = {
  type: 'object',
  properties: {
    id: TEXT,
    name: TEXT,
    description: TEXT,
    order: NUMBER,
    enabled: FLAG,
    type: TEXT,
    retryCount: NUMBER,
    timeoutSeconds: NUMBER,
    continueOnFailure: FLAG,
    inputs: ANY_OBJECT,
    outputs: ANY_OBJECT,
    metadata: ANY_OBJECT,
    branches: { type: 'array', items: ANY_OBJECT },
  },
  required: ['name', 'type'],
} as const;

export const WORKFLOW_DEFINITION_JSON_SCHEMA = {
  type: 'object',
  properties: {
    name: TEXT,
    description: TEXT,
    steps: { type: 'array', items: WORKFLOW_STEP_JSON_SCHEMA, maxItems: 60 },
    variables: ANY_OBJECT,
    contract: ANY_OBJECT,
    notifications: ANY_OBJECT,
    executionMode: TEXT,
    timeoutMinutes: NUMBER,
    maxRetries: NUMBER,
    continueOnFailure: FLAG,
  },
  required: ['steps'],
} as const;
