import {
  carries,
  commandGroup,
  eventGroup,
  LOCAL_MODEL,
  MINUTE,
  takes,
} from '#shared/commands/declare';
import { draftRequestSchema, modelChoice } from '#shared/commands/inputs/draft-request';
import { z } from '#shared/commands/schema-language';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import type { ClarifyQuestion } from '#shared/workflow/drafting/clarify-questions';

export const events = eventGroup({
  /** Why a draft takes longer, tagged with its operation; an empty text when that is over. */
  workflowDraftProgress: carries<{ readonly operationId: string; readonly message: string }>(),
});

/**
 * Workflows written and changed by AI. None of these commands stores anything. A model is asked up to
 * three times.
 */
export const commands = commandGroup('workflow', {
  clarify: { needs: 'model', callsPerMinute: 20, timeLimit: LOCAL_MODEL + MINUTE },
  generate: { needs: 'model', callsPerMinute: 10, timeLimit: 3 * LOCAL_MODEL + MINUTE },
  refine: { needs: 'model', callsPerMinute: 10, timeLimit: 3 * LOCAL_MODEL + MINUTE },
});

export const contracts = () => ({
  /** At most 8 questions; none when the request says all, or when no model could be asked. */
  clarify: takes(() => z.object({ prompt: z.string().min(1), ...modelChoice() })).answers<{
    readonly questions: readonly ClarifyQuestion[];
  }>(),
  /** `answers` are the user's, by the questions. The definition passes every rule. */
  generate: takes(() =>
    draftRequestSchema().extend({
      answers: z.record(z.string(), z.string()).optional(),
      operationId: z.string().max(160).optional(),
    }),
  ).answers<WorkflowDefinition>(),
  /** `current` is the definition as the editor holds it. The answer is its next version. */
  refine: takes(() =>
    draftRequestSchema().extend({ current: z.unknown() }),
  ).answers<WorkflowDefinition>(),
});
