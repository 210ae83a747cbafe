import { commandGroup, eventGroup, MINUTE, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type {
  WorkflowDebugFixture,
  WorkflowDebugFixtures,
  WorkflowDebugPreview,
  WorkflowDebugRun,
} from '#shared/records/workflow-debug';
import type { MappingPreview } from '#shared/steps/data/mapping-preview';

export const events = eventGroup({});

/** Trying out single steps of a workflow with stored data. */
export const commands = commandGroup('workflow', {
  mappingPreview: {},
  debugList: {},
  debugSave: {},
  debugClear: {},
  /** A step may take as long as its own limit, which is a day at most. */
  debugPreview: { callsPerMinute: 120, timeLimit: 24 * 60 * MINUTE + MINUTE },
  debugHistory: {},
  debugCapture: { callsPerMinute: 60 },
});

const sourceSchemaSchema = () =>
  z.strictObject({
    version: z.literal(1),
    fields: z
      .array(
        z.strictObject({
          path: z.string().min(1).max(500),
          type: z.enum(['string', 'number', 'boolean', 'object', 'array', 'null']),
          required: z.boolean(),
        }),
      )
      .max(2000),
  });

const recordId = () => z.string().min(1).max(200);

/** A step of a workflow as the editor holds it, saved or not. */
const stepSchema = () => z.object({ workflow: z.unknown(), stepId: recordId() });

export const contracts = () => ({
  /** Tries the rules of a data mapping on a sample. */
  mappingPreview: takes(() =>
    z.strictObject({
      mappings: z.unknown(),
      sourceSample: z.unknown(),
      priorResults: z.record(z.string(), z.unknown()).optional(),
      sourceSchema: sourceSchemaSchema().nullish(),
      sourceExpression: z.string().max(500).optional(),
      schemaMode: z.enum(['off', 'warn', 'strict']).optional(),
    }),
  ).answers<MappingPreview>(),
  debugList: takes(() => z.object({ workflowId: recordId() })).answers<WorkflowDebugFixtures>(),
  /** Replaces the whole fixture of the step. */
  debugSave: takes(() =>
    z.object({
      workflowId: recordId(),
      stepId: recordId(),
      fixture: z.object({
        input: z.unknown().optional(),
        results: z.unknown().optional(),
        pinnedOutput: z.unknown().optional(),
      }),
    }),
  ).answers<WorkflowDebugFixture>(),
  /** Removes the fixture of one step, or all of the workflow. */
  debugClear: takes(() =>
    z.object({ workflowId: recordId(), stepId: recordId().optional() }),
  ).answers<{ readonly cleared: number }>(),
  /** Runs one step by itself, with its fixture where `context` says nothing. */
  debugPreview: takes(() =>
    stepSchema().extend({
      context: z
        .object({ input: z.unknown().optional(), results: z.unknown().optional() })
        .optional(),
      /** The user has agreed that the step reaches outside of this preview. */
      allowExternalExecution: z.boolean().optional(),
    }),
  ).answers<WorkflowDebugPreview>(),
  /** The last runs in which the step took part, newest first. */
  debugHistory: takes(stepSchema).answers<readonly WorkflowDebugRun[]>(),
  /** Makes the step's fixture of what it did in a run. */
  debugCapture: takes(() =>
    stepSchema().extend({ taskId: recordId() }),
  ).answers<WorkflowDebugFixture>(),
});
