import type { Project } from '#shared/records/project';
import type { ClarifyQuestion } from '#shared/workflow/drafting/clarify-questions';

import { standIn } from '../../standin';

/** What the user asks a model to plan, and which agent is to do it. */
export interface PlanRequest {
  readonly prompt: string;
  readonly providerId?: string | undefined;
  readonly model?: string | undefined;
}

export interface GenerationRequest extends PlanRequest {
  readonly answers?: Readonly<Record<string, string>> | undefined;
  readonly operationId: string;
  readonly location?: string | undefined;
}

export const planGeneration = standIn('Planning projects with AI', (missing) => ({
  clarifyGenerate: async (_request: PlanRequest): Promise<{ questions: ClarifyQuestion[] }> =>
    missing(),
  generate: async (_request: GenerationRequest): Promise<Project> => missing(),
  cancelGenerate: (_operationId: string): { cancelled: boolean } => ({ cancelled: false }),
}));
