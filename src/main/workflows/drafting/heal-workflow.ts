import { WORKFLOW_DEFINITION_JSON_SCHEMA } from '#shared/ai/workflow-json-schema';
import { messageOf } from '#shared/errors';
import { formatStepContractsPrompt } from '#shared/steps/step-tables';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { repairWorkflowDeterministically } from '#shared/workflow/drafting/repair-workflow';
import type { WorkflowDraft } from '#shared/workflow/drafting/workflow-draft';
import { describeObstacles, workflowObstacles } from '#shared/workflow/run-obstacles';
import { allSteps } from '#shared/workflow/step-tree';
import { readWorkflow, type WorkflowValidation } from '#shared/workflow/workflow-schema';

import { createLogger } from '../../core/logger';
import type { AiGateway } from '../../providers/gateway/ai-gateway';
import type { DraftWait } from './draft-request';
import { readAnswer, type Readings, readingsOf } from './read-rewrite';

const log = createLogger('workflow-drafting');

const MAX_HEALING_ATTEMPTS = 2;

/** A definition as models read it. */
export const workflowText = (workflow: WorkflowDraft): string => JSON.stringify(workflow, null, 2);

/** Asks for a whole definition. `task` and `rules` stand around the catalogue of steps. */
export async function askForWorkflow(
  gateway: AiGateway,
  { task, rules = [], request }: { task: string; rules?: readonly string[]; request: string },
): Promise<string> {
  const system = [task, '', formatStepContractsPrompt(), ...rules].join('\n');
  const messages = [
    { role: 'system', content: system },
    { role: 'user', content: request },
  ] as const;
  return gateway.chat(messages, [], undefined, true, WORKFLOW_DEFINITION_JSON_SCHEMA);
}

/** Mends what has one right answer in the first reading that then passes every rule, or the last. */
function settle([first, ...others]: Readings, previous?: WorkflowDefinition) {
  const repair = (draft: WorkflowDraft) => {
    const { repaired: workflow, repairsApplied } = repairWorkflowDeterministically(draft, previous);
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
  const known = new Set(allSteps(previous?.steps ?? []).map(({ id }) => id));
  const obstacles = workflowObstacles(workflow, { hasAgent: true, hasSecret: () => true });
  const added = obstacles.filter(({ step }) => !known.has(step?.id ?? ''));
  return {
    valid: added.length === 0,
    errors: added.map((obstacle) => ({ path: 'steps', message: describeObstacles([obstacle]) })),
  };
}

interface Healing extends DraftWait {
  readonly prompt: string;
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
  { prompt, previous, role, describe, notes, signal }: Healing,
): Promise<{ readonly workflow: WorkflowDraft; readonly result: WorkflowValidation }> {
  let { workflow, result } = settle(readings, previous);
  const firstDraft = workflow;
  if (!result.valid) log.warn(notes.invalid, { errors: result.errors });
  for (let attempt = 1; !result.valid && attempt <= MAX_HEALING_ATTEMPTS; attempt++) {
    const errors = result.errors.map(({ message }) => `- ${message}`);
    try {
      const text = await askForWorkflow(gateway, {
        task: `You are Orvane, ${role}. Fix the validation errors in this workflow JSON. Return ONLY the complete valid workflow JSON.`,
        request: [
          '# Candidate workflow JSON',
          workflowText(workflow),
          '',
          ...describe(errors, firstDraft),
        ].join('\n'),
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
