/*
 * Turns a user's description into a workflow by way of a model, in two steps that a caller can
 * take apart: first ask what is unclear, then generate. Both trim the prompt, choose providers,
 * describe the surroundings and go through an AI gateway. Generation then checks the size of the
 * raw answer, normalizes it into a draft, heals that draft against the rules and parses the
 * outcome with the schema. Clarifying swallows its failures because the questions are optional,
 * while generation throws on an empty or still invalid result.
 */
import { serviceName } from '#shared/ai/provider-label';
import { IPC_EVENTS } from '#shared/channels';
import { messageOf, ValidationError } from '#shared/errors';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { assertWorkableSize } from '#shared/workflow/drafting/answer-size';
import {
  type ClarifyQuestion,
  normalizeClarifyQuestions,
} from '#shared/workflow/drafting/clarify-questions';
import { workflowSchema } from '#shared/workflow/workflow-schema';

import { recordAudit } from '../../audit/audit';
import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { createAiGateway } from '../../providers/gateway/ai-gateway';
import { resolveGenerationProviders } from '../../providers/generation-providers';
import type { DraftRequest, DraftWait } from './draft-request';
import { healWorkflow } from './heal-workflow';
import { normalizeGeneratedWorkflow } from './normalize-workflow';
import { describeSurroundings } from './surroundings';

const log = createLogger('workflow-drafting');

/** What a model must still know to write the workflow. Nothing when it cannot be asked. */
export async function clarifyWorkflow(
  request: DraftRequest,
  { signal }: DraftWait = {},
): Promise<{ readonly questions: readonly ClarifyQuestion[] }> {
  // Stays outside the try block, so a blank prompt still throws instead of coming back as an empty
  // list of questions.
  const { prompt, providers } = prepare(request);
  log.info('Clarifying workflow request', { provider: providers[0]?.providerName });
  try {
    // Nobody waits for questions that the workflow can do without.
    const gateway = createAiGateway(providers, { signal, attempts: 1 });
    const surroundings = await describeSurroundings({ signal });
    const { clarification } = await gateway.clarifyWorkflow(prompt, surroundings);
    return { questions: normalizeClarifyQuestions(clarification) };
  } catch (error) {
    // A cancelled request must reject. Without this line the catch block would report it as having
    // no questions, and the caller could go on to generate.
    signal?.throwIfAborted();
    log.warn('Clarification failed; continuing without questions', { error: messageOf(error) });
    return { questions: [] };
  }
}

/** Has a model write a workflow that passes every rule. Nothing is stored. */
export async function generateWorkflow(
  {
    answers,
    operationId = '',
    ...request
  }: DraftRequest & {
    /** The user's answers, by the questions. */
    readonly answers?: Readonly<Record<string, string>>;
    /** Whoever waits for the draft hears under it why it takes longer. */
    readonly operationId?: string;
  },
  { signal }: DraftWait = {},
): Promise<WorkflowDefinition> {
  const started = performance.now();
  const { prompt, providers } = prepare(request);
  // Empty text when nothing was answered, which the log entry below records as hasDetails false.
  const details = formatAnswers(answers);
  log.info('Generating workflow', {
    providers: providers.map((each) => `${serviceName(each)}:${each.model ?? 'default'}`),
    hasDetails: details !== '',
  });
  // Passed to the gateway, which may outlive several slow calls; the operationId in the event lets
  // a listener match the message to its own draft.
  const onDelay = (message: string) =>
    eventBus.publish(IPC_EVENTS.workflowDraftProgress, { operationId, message });
  const gateway = createAiGateway(providers, { signal, onDelay });
  const surroundings = await describeSurroundings({ signal });
  const { workflow: raw } = await gateway.generateWorkflow(prompt, details, surroundings);
  // Looks at the raw answer, before normalizing walks through its whole tree of steps.
  assertWorkableSize(raw);
  const draft = normalizeGeneratedWorkflow(raw, prompt);
  // Normalizing turns an answer without usable steps into an empty list rather than throwing.
  // Stopping here spends no healing call on a draft that has nothing to mend.
  if (draft.steps.length === 0) {
    throw new Error('The AI did not return any steps. Try a more specific description.');
  }

  // There is just one reading of a fresh answer, hence the list of one, and no previous workflow
  // to compare with. The model is asked at most twice more, and not at all if the deterministic
  // repairs already suffice.
  const { workflow, result } = await healWorkflow(gateway, [draft], {
    prompt,
    surroundings,
    signal,
    role: 'an expert workflow engineer',
    describe: (errors) => [
      '# Validation errors to fix:',
      ...errors,
      '',
      'Ensure all downstream steps reference valid predecessor outputs.',
    ],
    notes: {
      invalid: 'Initial generated workflow failed validation, attempting self-healing',
      healed: 'Generated workflow successfully self-healed',
      failed: 'Self-healing iteration failed',
    },
  });
  // Healing returns its last attempt even when that still breaks rules, so validity has to be
  // checked before anything is logged as generated.
  if (!result.valid) throw new ValidationError('The generated workflow failed validation.', result);

  const { name } = workflow;
  const steps = workflow.steps.length;
  const durationMs = Math.round(performance.now() - started);
  log.info('Workflow generated', { name, steps, durationMs });
  recordAudit({ action: 'Workflow Generated', newValue: { name, steps } });
  return workflowSchema.parse(workflow);
}

/**
 * Shared by both entry points so that they see the same trimmed prompt and choose providers alike.
 * A prompt of mere whitespace throws before providers are resolved.
 */
function prepare({ prompt, providerId, model }: DraftRequest) {
  const description = prompt.trim();
  if (!description) throw new Error('Describe the workflow you want to generate.');
  const providers = resolveGenerationProviders(providerId, model, 'automation');
  return { prompt: description, providers };
}

/** One line for each question that was answered. */
export function formatAnswers(answers: Readonly<Record<string, string>> = {}): string {
  // Blank answers are dropped, but the others are written untrimmed. { "Which channel?": "slack",
  // "How often?": " " } gives the single line "- Which channel?: slack".
  return Object.entries(answers)
    .filter(([, answer]) => answer.trim())
    .map(([question, answer]) => `- ${question}: ${answer}`)
    .join('\n');
}
