import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type { AppFormDefinition, AppFormField, FormLayout } from '#shared/records/app';

export const events = eventGroup({});

/** The forms of apps. */
export const commands = commandGroup('apps', {
  formsList: { channel: 'apps:forms:list' },
  formsUpdate: { channel: 'apps:forms:update' },
  formsDelete: { channel: 'apps:forms:delete' },
  formsDuplicate: { channel: 'apps:forms:duplicate' },
});

export const contracts = () => ({
  formsList: answers<readonly AppFormDefinition[]>(),
  /** Stores a new form when the input has no id. Fails for a form with faults. */
  formsUpdate: takes(() =>
    z.object({
      id: z.string().optional(),
      name: z.string().min(1),
      description: z.string().optional(),
      enabled: z.boolean().optional(),
      /** The service checks these two with the schemas of forms. */
      fields: z.custom<readonly AppFormField[]>(Array.isArray),
      layout: z.custom<FormLayout | null>((value) => typeof value === 'object').optional(),
    }),
  ).answers<AppFormDefinition>(),
  /** Fails while an app uses the form. Answers the forms that are left. */
  formsDelete: takes(idSchema).answers<readonly AppFormDefinition[]>(),
  formsDuplicate: takes(idSchema).answers<AppFormDefinition>(),
});
