import { z } from '#shared/commands/schema-language';

/** What somebody asks of an agent. */
export const promptSchema = () =>
  z.string().max(50_000, 'An agent takes 50,000 characters at once. Attach longer texts as files.');
