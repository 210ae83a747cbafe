import { commandGroup, eventGroup, MINUTE, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import type { ClarifyQuestion } from '#shared/workflow/drafting/clarify-questions';

export const events = eventGroup({});

/** A model on the user's own machine may be silent this long, and is asked up to three times. */
const LOCAL_MODEL = 10 * MINUTE;

/** Workflows written and changed by AI. None of these commands stores anything. */
export const commands = commandGroup('workflow', {
  clarify: { needs: 'model', callsPerMinute: 20, timeLimit: LOCAL_MODEL + MINUTE },
  generate: { needs: 'model', callsPerMinute: 10, timeLimit: 3 * LOCAL_MODEL + MINUTE },
  refine: { needs: 'model', callsPerMinute: 10, timeLimit: 3 * LOCAL_MODEL + MINUTE },
});

/** Without a provider, every agent that may automate is asked in turn. */
const modelChoice = () => ({ providerId: z.string().optional(), model: z.string().optional() });

const requestSchema = () =>
  z.object({
    prompt: z.string().min(1).max(50_000, 'An agent takes 50,000 characters at once.'),
    ...modelChoice(),
  });

export const contracts = () => ({
  /** At most 8 questions; none when the request says all, or when no model could be asked. */
  clarify: takes(() => z.object({ prompt: z.string().min(1), ...modelChoice() })).answers<{
    readonly questions: readonly ClarifyQuestion[];
  }>(),
  /** `answers` are the user's, by the ids of the questions. The definition passes every rule. */
  generate: takes(() =>
    requestSchema().extend({ answers: z.record(z.string(), z.string()).optional() }),
  ).answers<WorkflowDefinition>(),
  /** `current` is the definition as the editor holds it. The answer is its next version. */
  refine: takes(() =>
    requestSchema().extend({ current: z.unknown() }),
  ).answers<WorkflowDefinition>(),
});
