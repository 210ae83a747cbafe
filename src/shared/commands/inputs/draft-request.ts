import { z } from '#shared/commands/schema-language';

/** Without a provider, every agent that may automate is asked in turn. */
export const modelChoice = () => ({
  providerId: z.string().optional(),
  model: z.string().optional(),
});

/** What the user wants a model to write or to change. */
export const draftRequestSchema = () =>
  z.object({
    prompt: z.string().min(1).max(50_000, 'An agent takes 50,000 characters at once.'),
    ...modelChoice(),
  });
