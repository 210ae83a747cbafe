import { z } from 'zod';

import { RENDER_TEMPLATE_FORMATS } from '#shared/steps/document/template-render-config';

/** What a run's result is turned into. */
export const appTemplateSchema = z.object({
  format: z.enum(RENDER_TEMPLATE_FORMATS),
  content: z.string(),
});
