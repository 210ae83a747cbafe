import { z } from 'zod';

/** What a run's result is turned into. */
export const appTemplateSchema = z.object({
  format: z.enum(['markdown', 'html', 'text', 'json', 'csv', 'xlsx', 'pdf', 'docx', 'pptx']),
  content: z.string(),
});
