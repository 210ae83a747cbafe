import { WORKFLOW_DEFINITION_JSON_SCHEMA } from '#shared/ai/workflow-json-schema';
import { messageOf } from '#shared/errors';
import { markTypedKeys, withKeys } from '#shared/redaction/marked-keys';
import { formatStepContractsPrompt } from '#shared/steps/step-tables';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import {
  BRANCHING_SHAPE,
  DATABASE_INPUTS,
  HOW_STEPS_WORK,
} from '#shared/workflow/drafting/draft-guidance';
import { repairWorkflowDeterministically } from '#shared/workflow/drafting/repair-workflow';
import type { WorkflowDraft } from '#shared/workflow/drafting/workflow-draft';
import { describeObstacles, workflowObstacles } from '#shared/workflow/run-obstacles';
import { allSteps } from '#shared/workflow/step-tree';
import { readWorkflow, type WorkflowValidation } from '#shared/workflow/workflow-schema';

import { createLogger } from '../../core/logger';
import type { AiGateway } from '../../providers/gateway/ai-gateway';
import type { DraftWait } from './draft-request';
import { readAnswer, type Readings, readingsOf } from './read-rewrite';
import { nameDatabasesById } from './surroundings';

const log = createLogger('workflow-drafting');

const MAX_HEALING_ATTEMPTS = 2;

interface WorkflowRequest {
  readonly task: string;
  /** They stand behind the catalogue of steps. */
  readonly rules?: readonly string[];
  readonly surroundings: string;
  readonly title: string;
  readonly workflow: WorkflowDraft;
  /** What to do with the workflow. */
  readonly request: readonly string[];
}

/** Asks for a whole definition. Keys that somebody typed into the workflow stay here. */
export async function askForWorkflow(
  gateway: AiGateway,
  { task, rules = [], surroundings, title, workflow, request }: WorkflowRequest,
): Promise<string> {
  const system = [task, '', formatStepContractsPrompt(), ...rules].join('\n');
  const keys = markTypedKeys(workflow);
  const messages = [
    {
      role: 'system',
      content: [system, DATABASE_INPUTS, BRANCHING_SHAPE, HOW_STEPS_WORK, surroundings]
        .filter(Boolean)
        .join('\n\n'),
    },
    {
      role: 'user',
      content: [title, JSON.stringify(keys.marked, null, 2), '', ...request].join('\n'),
    },
  ] as const;
  const answer = await gateway.chat(messages, [], undefined, true, WORKFLOW_DEFINITION_JSON_SCHEMA);
  return withKeys(answer, keys);
}

/** Mends what has one right answer in the first reading that then passes every rule, or the last. */
function settle([first, ...others]: Readings, previous?: WorkflowDefinition) {
  const repair = (draft: WorkflowDraft) => {
    const { repaired: workflow, repairsApplied } = repairWorkflowDeterministically(draft, previous);
    nameDatabasesById(workflow.steps);
    return { workflow, repairsApplied, result: checkDraft(workflow, previous) };
  };
  let settled = repair(first);
  for (const reading of others) if (!settled.result.valid) settled = repair(reading);
  return settled;
}

/** A draft may wait for an agent or a secret, but not hold new steps that can never run. */
function checkDraft(draft: WorkflowDraft, previous?: WorkflowDefinition): WorkflowValidation {
  const { workflow, errors = [] } = readWorkflow(draft);
  if (!workflow) return { valid: false, errors };
  const known = new Map(allSteps(previous?.steps ?? []).map((step) => [step.id, step]));
  const obstacles = workflowObstacles(workflow, { hasAgent: true, hasSecret: () => true });
  const messages = [
    ...obstacles
      .filter(({ step }) => !known.has(step?.id ?? ''))
      .map((obstacle) => describeObstacles([obstacle])),
    ...allSteps(workflow.steps)
      .filter((step) => runsAlways(step) && !runsAlways(known.get(step.id)))
      .map(
        ({ name }) =>
          `Condition "${name}" has a "when" branch without a rule, so its steps always run. Give it "condition": {"match", "rules"}.`,
      ),
  ];
  return {
    valid: messages.length === 0,
    errors: messages.map((message) => ({ path: 'steps', message })),
  };
}

/** Whether a step chooses a lane without asking anything. */
const runsAlways = (step: WorkflowStep | undefined): boolean =>
  (step?.type === 'CONDITION' || step?.type === 'SWITCH') &&
  (step.branches ?? []).some(
    ({ kind, condition, steps }) => kind === 'when' && steps.length > 0 && !condition?.rules.length,
  );

interface Healing extends DraftWait {
  readonly prompt: string;
  readonly surroundings: string;
  /** The workflow that the model was to change. */
  readonly previous?: WorkflowDefinition;
  /** What the model is, in its own eyes. */
  readonly role: string;
  /** Tells the model what to do about the errors that the first draft, or its last one, has. */
  readonly describe: (errors: readonly string[], firstDraft: WorkflowDraft) => readonly string[];
  /** What the log says when the first draft breaks rules, when one is mended and when one is not. */
  readonly notes: Readonly<Record<'invalid' | 'healed' | 'failed', string>>;
}

/**
 * Makes a draft pass every rule, with the help of a model if need be, which is asked a few times at
 * most. The outcome may still break some.
 */
export async function healWorkflow(
  gateway: AiGateway,
  readings: Readings,
  { prompt, surroundings, previous, role, describe, notes, signal }: Healing,
): Promise<{ readonly workflow: WorkflowDraft; readonly result: WorkflowValidation }> {
  let { workflow, result } = settle(readings, previous);
  const firstDraft = workflow;
  if (!result.valid) log.warn(notes.invalid, { errors: result.errors });
  for (let attempt = 1; !result.valid && attempt <= MAX_HEALING_ATTEMPTS; attempt++) {
    const errors = result.errors.map(({ message }) => `- ${message}`);
    try {
      const text = await askForWorkflow(gateway, {
        task: `You are Orvane, ${role}. Fix the validation errors in this workflow JSON. Return ONLY the complete valid workflow JSON.`,
        surroundings,
        title: '# Candidate workflow JSON',
        workflow,
        request: describe(errors, firstDraft),
      });
      const mended = settle(readingsOf(workflow, readAnswer(text), prompt, previous), previous);
      if (mended.workflow.steps.length === 0) throw new Error('The AI did not return any steps.');
      ({ workflow, result } = mended);
      const { repairsApplied } = mended;
      if (result.valid) log.info(notes.healed, { attempt, repairsApplied });
    } catch (error) {
      signal?.throwIfAborted();
      log.warn(notes.failed, { attempt, error: messageOf(error) });
    }
  }
  return { workflow, result };
}
