import { WORKFLOW_DEFINITION_JSON_SCHEMA } from '#shared/ai/workflow-json-schema';
import { messageOf } from '#shared/errors';
import { formatStepContractsPrompt } from '#shared/steps/step-tables';
import { extractJson } from '#shared/text/extract-json';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { assertWorkableSize, readableAnswer } from '#shared/workflow/drafting/answer-size';
import { repairWorkflowDeterministically } from '#shared/workflow/drafting/repair-workflow';
import type { WorkflowDraft } from '#shared/workflow/drafting/workflow-draft';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';
import {
  validateWorkflow,
  type WorkflowValidation,
  workflowSchema,
} from '#shared/workflow/workflow-schema';

import { createLogger } from '../../core/logger';
import type { AiGateway } from '../../providers/gateway/ai-gateway';
import { normalizeGeneratedWorkflow, unwrapWorkflow } from './normalize-workflow';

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

/** The definition in an answer, as the model wrote it. Fails when there is none. */
export function readAnswer(text: string): JsonRecord {
  const answer = extractJson(readableAnswer(text));
  assertWorkableSize(answer);
  const rewritten = unwrapWorkflow(answer);
  return isRecord(rewritten) ? rewritten : {};
}

/**
 * What a model made of a workflow. The workflow keeps its identity, and all settings of its own that
 * the model did not write down.
 */
export function rewriteOf(
  base: WorkflowDraft,
  rewritten: JsonRecord,
  prompt: string,
): WorkflowDraft {
  const { id, name, category, schemaVersion, workflowVersion, createdAt, updatedAt } = base;
  const identity = { id, name, schemaVersion, workflowVersion, createdAt, updatedAt };
  const whole = { ...base, ...rewritten, ...identity, steps: rewritten.steps };
  return (
    workflowSchema.safeParse(whole).data ?? {
      ...normalizeGeneratedWorkflow({ workflow: whole }, prompt, 'of all'),
      ...identity,
      category,
    }
  );
}

interface Healing {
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
 * Mends what breaks the rules in a draft: first what has one right answer, then the rest with the
 * help of a model, which is asked a few times at most. The outcome may still break some.
 */
export async function healWorkflow(
  gateway: AiGateway,
  draft: WorkflowDraft,
  { prompt, previous, role, describe, notes }: Healing,
): Promise<{ readonly workflow: WorkflowDraft; readonly result: WorkflowValidation }> {
  const { repaired: firstDraft } = repairWorkflowDeterministically(draft, previous);
  let workflow = firstDraft;
  let result = validateWorkflow(workflow);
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
      const rewritten = rewriteOf(workflow, readAnswer(text), prompt);
      if (rewritten.steps.length === 0) throw new Error('The AI did not return any steps.');
      const { repaired, repairsApplied } = repairWorkflowDeterministically(rewritten, previous);
      workflow = repaired;
      result = validateWorkflow(workflow);
      if (result.valid) log.info(notes.healed, { attempt, repairsApplied });
    } catch (error) {
      log.warn(notes.failed, { attempt, error: messageOf(error) });
    }
  }
  return { workflow, result };
}
