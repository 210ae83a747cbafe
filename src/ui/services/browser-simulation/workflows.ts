/*
 * Turns a small constant table into the workflow and schedule records of a browser simulation.
 * Each row becomes a definition that has gone through `workflowFieldsSchema`, and `summaryOf` cuts
 * such a definition down to a summary. All times come from the `ago` function of the caller, so
 * nothing here reads the clock. Ids are counted from the place of a row, and the schedule refers
 * to its workflow by such an id.
 */
import { workflowJsonRequiresAi } from '#shared/ai-requirement';
import { WORKFLOW_SCHEMA_VERSION } from '#shared/engine-defaults';
import type { Schedule } from '#shared/records/schedule';
import type { WorkflowSummary } from '#shared/records/workflow';
import type { StepType } from '#shared/step-types';
import { type WorkflowDefinition, workflowFieldsSchema } from '#shared/workflow/definition';

/**
 * The order counts: it gives the ids, and only the first row comes out enabled. The keys of
 * `steps` are step names, and their order is the order of the steps.
 */
const SAMPLES: readonly {
  readonly name: string;
  readonly description: string;
  readonly hours: number;
  readonly steps: Readonly<Record<string, StepType>>;
}[] = [
  {
    name: 'Answer support mail',
    description: 'Reads new mail, drafts an answer and waits for a look at it.',
    hours: 48,
    steps: {
      'Read the mail': 'HTTP_REQUEST',
      'Draft an answer': 'AI_TRANSFORM',
      'Look at it': 'HUMAN_APPROVAL',
    },
  },
  {
    name: 'Nightly report',
    description: 'Collects the figures of the day.',
    hours: 12,
    steps: { 'Fetch the figures': 'HTTP_REQUEST', 'Write the report': 'AI_TRANSFORM' },
  },
];

/**
 * Step ids start again at `step-1` in each workflow, so they are unique only within one.
 */
export const simulatedWorkflows = (ago: (hours: number) => string): readonly WorkflowDefinition[] =>
  SAMPLES.map(({ name, description, hours, steps }, index) =>
    workflowFieldsSchema.parse({
      id: `workflow-${index + 1}`,
      name,
      description,
      schemaVersion: WORKFLOW_SCHEMA_VERSION,
      workflowVersion: '1.0.0',
      enabled: index === 0,
      createdAt: ago(hours),
      updatedAt: ago(hours),
      steps: Object.entries(steps).map(([step, type], place) => ({
        id: `step-${place + 1}`,
        name: step,
        type,
        order: place + 1,
      })),
    }),
  );

/**
 * The check for AI takes JSON text, so the whole definition is serialized for it.
 */
export const summaryOf = (workflow: WorkflowDefinition): WorkflowSummary => ({
  id: workflow.id,
  name: workflow.name,
  version: workflow.workflowVersion,
  category: workflow.category,
  enabled: workflow.enabled,
  stepCount: workflow.steps.length,
  requiresAi: workflowJsonRequiresAi(JSON.stringify(workflow)),
  createdAt: workflow.createdAt,
  updatedAt: workflow.updatedAt,
});

/**
 * `workflow-2` is the second sample, the nightly report. A negative number of hours lies ahead:
 * `ago(-6)` and `ago(18)` are 24 hours apart, as two nightly runs are.
 */
export const simulatedSchedule = (ago: (hours: number) => string): Schedule => ({
  id: 'schedule-1',
  name: 'Report every night',
  workflowId: 'workflow-2',
  scheduleType: 'CUSTOM_CRON',
  cronExpression: '0 2 * * *',
  timezone: 'Europe/Berlin',
  enabled: true,
  prompt: null,
  repositoryUrl: null,
  providerId: null,
  model: null,
  attachments: [],
  approvalMode: null,
  nextExecution: ago(-6),
  lastExecution: ago(18),
  createdAt: ago(100),
  updatedAt: ago(100),
  workspaceRoot: '/home/sam/office',
});
