import { MINUTE, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { ProjectGenerationProgress } from '#shared/projects/plan-generation';
import type { Project } from '#shared/records/project';
import type { ClarifyQuestion } from '#shared/workflow/drafting/clarify-questions';

export const events = eventGroup({
  /** The current phase of an AI project plan being generated, tagged with its operation. */
  projectGenerationProgress: carries<ProjectGenerationProgress>(),
});

/** Project plans and specs written by AI. */
export const commands = commandGroup('project', {
  generateClarify: { needs: 'model', callsPerMinute: 20 },
  generate: {
    needs: 'model',
    keptAliveBy: events.projectGenerationProgress,
    slowAfter: 20 * MINUTE,
    callsPerMinute: 10,
  },
  generateCancel: { timeLimit: 3 * MINUTE },
  refineSpecs: { needs: 'model', timeLimit: 30 * MINUTE },
});

const agent = () => ({ providerId: z.string().optional(), model: z.string().optional() });
const operationId = () => z.string().min(1).max(160);

export const contracts = () => ({
  /** No questions when the request says enough, or when no model answers. */
  generateClarify: takes(() => z.object({ prompt: z.string().min(1), ...agent() })).answers<{
    readonly questions: readonly ClarifyQuestion[];
  }>(),
  generate: takes(() =>
    z.object({
      prompt: z.string().min(1).max(50_000),
      ...agent(),
      /** By the id of the question. */
      answers: z.record(z.string(), z.string()).optional(),
      operationId: operationId(),
      /** The folder in which the project's own folder is made. */
      location: z.string().min(1).max(4096).optional(),
    }),
  ).answers<Project>(),
  generateCancel: takes(() => z.object({ operationId: operationId() })).answers<{
    readonly cancelled: boolean;
  }>(),
  refineSpecs: takes(() =>
    z.object({ id: z.string(), prompt: z.string().min(1).max(50_000), ...agent() }),
  ).answers<Project>(),
});
