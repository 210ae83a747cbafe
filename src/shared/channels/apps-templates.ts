/*
 * Declares the commands for stored templates: the channel each one uses, the input it takes and
 * the type it answers. An entry in `commands` and its contract share a key, so a rename has to
 * reach both. Schemas go to `takes` as functions, so loading the module does not build them.
 */
import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type { AppTemplateDefinition, TemplateUsage } from '#shared/records/app';
import { RENDER_TEMPLATE_FORMATS } from '#shared/steps/document/template-render-config';

export const events = eventGroup({});

/** The templates that apps fill in. */
export const commands = commandGroup('apps', {
  templatesList: { channel: 'apps:templates:list' },
  templatesUpdate: { channel: 'apps:templates:update' },
  templatesDelete: { channel: 'apps:templates:delete' },
  templatesDuplicate: { channel: 'apps:templates:duplicate' },
  templatesUsage: { channel: 'apps:templates:usage' },
});

/**
 * Every part may be left out, so an empty object passes too. Text limits count characters: 20 tags
 * of 40 characters pass, while a 21st tag fails the input. The two numbers have no range, so
 * negative and fractional values pass.
 */
const presentationSchema = () =>
  z.object({
    collection: z.string().max(120).optional(),
    category: z.string().max(80).optional(),
    tags: z.array(z.string().max(40)).max(20).optional(),
    thumbnail: z.string().max(400_000).optional(),
    badge: z.string().max(30).optional(),
    sortOrder: z.number().optional(),
    popularity: z.number().optional(),
  });

/**
 * `templatesUpdate` does not trim `name`: an empty one fails, but a single space passes.
 */
export const contracts = () => ({
  templatesList: answers<readonly AppTemplateDefinition[]>(),
  /** Stores a new template when the input has no id. Without a presentation, the stored one stays. */
  templatesUpdate: takes(() =>
    z.object({
      id: z.string().optional(),
      name: z.string().min(1),
      description: z.string().optional(),
      enabled: z.boolean().optional(),
      template: z.object({ format: z.enum(RENDER_TEMPLATE_FORMATS), content: z.string() }),
      presentation: presentationSchema().optional(),
    }),
  ).answers<AppTemplateDefinition>(),
  /** Fails while something uses the template. Answers the templates that are left. */
  templatesDelete: takes(idSchema).answers<readonly AppTemplateDefinition[]>(),
  templatesDuplicate: takes(idSchema).answers<AppTemplateDefinition>(),
  templatesUsage: answers<readonly TemplateUsage[]>(),
});
