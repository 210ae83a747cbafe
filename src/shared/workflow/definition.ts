import { z } from 'zod';

import { EXECUTION_MODES, WORKFLOW_SCHEMA_VERSION } from '#shared/engine-defaults';
import { NOTIFICATION_CHANNELS } from '#shared/notification-channels';
import { STEP_TYPES } from '#shared/step-types';
import { WHOLE_NUMBER } from '#shared/workflow/field-faults';
import { workflowVariablesSchema } from '#shared/workflow/variables';

/**
 * The document that says what a run does. Each field is checked by itself here; `workflow-schema.ts`
 * adds the rules that look across steps. Those also run when a number is out of range or a text has
 * the wrong form, so such faults must not end the parse early.
 */

export const CONDITION_OPERATORS = [
  'equals',
  'notEquals',
  'contains',
  'notContains',
  'greaterThan',
  'greaterThanOrEqual',
  'lessThan',
  'lessThanOrEqual',
  'startsWith',
  'endsWith',
  'isEmpty',
  'isNotEmpty',
  'isTrue',
  'isFalse',
  'matches',
  'notMatches',
] as const;
export type ConditionOperator = (typeof CONDITION_OPERATORS)[number];

/** First names of paths that point at run data outside the results. */
export const NON_RESULTS_TEMPLATE_ROOTS: ReadonlySet<string> = new Set([
  'input',
  'task',
  'workflow',
  'secrets',
  'loop',
  'params',
]);

export const SEMANTIC_VERSION = /^\d+\.\d+\.\d+$/;

const CONTRACT_FIELD_TYPES = ['any', 'string', 'number', 'boolean', 'object', 'array'] as const;

const openRecord = () => z.record(z.string(), z.unknown());
const now = () => new Date().toISOString();

/** zod's own `int()` would keep the rules across steps from running. */
const wholeNumber = () => z.number().refine(Number.isInteger, { params: WHOLE_NUMBER });

export const notificationConfigSchema = z.object({
  onStart: z.boolean().default(false),
  onSuccess: z.boolean().default(true),
  onFailure: z.boolean().default(true),
  channels: z.array(z.enum(NOTIFICATION_CHANNELS)).default([]),
});

export const workflowContractFieldSchema = z.object({
  key: z
    .string()
    .trim()
    .regex(/^[A-Za-z_][A-Za-z0-9_.-]*$/, 'Contract key must be a stable identifier/path'),
  type: z.enum(CONTRACT_FIELD_TYPES).default('any'),
  required: z.boolean().default(false),
  description: z.string().default(''),
  defaultValue: z.unknown().optional(),
});

/** What a workflow takes and gives when another one calls it. */
export const workflowContractSchema = z.object({
  inputs: z.array(workflowContractFieldSchema).default([]),
  outputs: z.array(workflowContractFieldSchema).default([]),
});

export const conditionRuleSchema = z.object({
  variable: z.string().default(''),
  operator: z.enum(CONDITION_OPERATORS).default('equals'),
  value: z.string().default(''),
});

export const conditionGroupSchema = z.object({
  match: z.enum(['all', 'any']).default('all'),
  rules: z.array(conditionRuleSchema).default([]),
});

const MAX_METADATA_TEXT = 200;
const isControlCharacter = (character: string) => character < ' ' || character === '\x7f';

/** The choices of a step outside its inputs. Only the preferred provider and model have rules. */
export const workflowStepMetadataSchema = openRecord().superRefine((metadata, context) => {
  for (const field of ['providerId', 'model']) {
    const value = metadata[field];
    if (value === undefined) continue;
    const fault =
      typeof value !== 'string' || !value.trim()
        ? 'must be a non-empty string.'
        : value.length > MAX_METADATA_TEXT || [...value].some(isControlCharacter)
          ? `must be at most ${MAX_METADATA_TEXT} printable characters.`
          : undefined;
    if (fault)
      context.addIssue({ code: 'custom', path: [field], message: `Step ${field} ${fault}` });
  }
});

/** One lane of a control step. */
export const branchSchema = z.object({
  id: z.string().min(1, 'Branch id is required'),
  label: z.string().default(''),
  kind: z.enum(['when', 'else']).default('when'),
  condition: conditionGroupSchema.optional(),
  get steps() {
    return z.array(workflowStepSchema).default([]);
  },
});

export const workflowStepSchema = z.object({
  id: z.string().trim().min(1, 'Step id is required'),
  name: z.string().trim().min(1, 'Step name is required'),
  description: z.string().default(''),
  order: wholeNumber().positive('Step order must be a positive integer'),
  enabled: z.boolean().default(true),
  type: z.enum(STEP_TYPES),
  /** Without a default, so that the workflow's `maxRetries` can take effect. */
  retryCount: wholeNumber().min(0).max(20).optional(),
  timeoutSeconds: wholeNumber().min(1).max(86_400).default(300),
  continueOnFailure: z.boolean().default(false),
  inputs: openRecord().default({}),
  outputs: openRecord().default({}),
  metadata: workflowStepMetadataSchema.default({}),
  get branches() {
    return z.array(branchSchema).optional();
  },
  get loopBody() {
    return z.array(workflowStepSchema).optional();
  },
  dependsOn: z.array(z.string()).optional(),
});

/** The fields of a whole document, without the rules that look across steps. */
export const workflowFieldsSchema = z.object({
  id: z.string().trim().min(1, 'Workflow id is required'),
  name: z.string().trim().min(1, 'Workflow name is required'),
  description: z.string().default(''),
  category: z.string().default('General'),
  schemaVersion: z.literal(WORKFLOW_SCHEMA_VERSION),
  workflowVersion: z
    .string()
    .regex(SEMANTIC_VERSION, 'workflowVersion must be semantic (Major.Minor.Patch)'),
  enabled: z.boolean().default(true),
  createdAt: z.string().default(now),
  updatedAt: z.string().default(now),
  maxRetries: wholeNumber().min(0).max(20).default(3),
  continueOnFailure: z.boolean().default(false),
  executionMode: z.enum(EXECUTION_MODES).default('SEQUENTIAL'),
  timeoutMinutes: wholeNumber().min(1).max(1440).default(120),
  notifications: notificationConfigSchema.prefault({}),
  contract: workflowContractSchema.prefault({}),
  variables: workflowVariablesSchema.default({}),
  steps: z.array(workflowStepSchema).min(1, 'A workflow requires at least one step'),
});

export type WorkflowDefinition = z.infer<typeof workflowFieldsSchema>;
export type WorkflowStep = z.infer<typeof workflowStepSchema>;
export type WorkflowBranch = z.infer<typeof branchSchema>;
export type ConditionGroup = z.infer<typeof conditionGroupSchema>;
export type ConditionRule = z.infer<typeof conditionRuleSchema>;
export type NotificationConfig = z.infer<typeof notificationConfigSchema>;
export type WorkflowContract = z.infer<typeof workflowContractSchema>;
export type WorkflowContractField = z.infer<typeof workflowContractFieldSchema>;
