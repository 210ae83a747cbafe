import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { attachmentSchema } from '#shared/commands/inputs/attachment';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type {
  AppCategory,
  AppDefinition,
  AppFormField,
  AppRunStats,
  AppTemplateContent,
} from '#shared/records/app';
import type { Task } from '#shared/records/task';

export const events = eventGroup({});

/** Apps, their categories and their runs. */
export const commands = commandGroup('apps', {
  list: {},
  get: {},
  update: {},
  delete: {},
  duplicate: {},
  run: {},
  runs: {},
  runStats: {},
  categoriesList: { channel: 'apps:categories:list' },
  categoriesCreate: { channel: 'apps:categories:create' },
  categoriesUpdate: { channel: 'apps:categories:update' },
  categoriesDelete: { channel: 'apps:categories:delete' },
});

const categoryName = () => z.string().min(1).max(40);

/** What is left out of `formFields` and `template` is empty: those of the linked records count. */
const appSchema = () =>
  z.object({
    id: z.string().optional(),
    name: z.string().min(1),
    description: z.string().max(50_000).optional(),
    workflowId: z.string().min(1),
    formId: z.string().nullish(),
    templateId: z.string().nullish(),
    category: z.string().nullish(),
    enabled: z.boolean().optional(),
    /** The service checks these two with the schemas of forms and templates. */
    formFields: z.custom<readonly AppFormField[]>(Array.isArray).optional(),
    template: z.custom<AppTemplateContent>((value) => Object(value) === value).optional(),
    previewMode: z.enum(['default', 'none', 'result']).optional(),
    previewFormat: z.enum(['auto', 'html', 'markdown', 'text', 'json']).optional(),
  });

export const contracts = () => ({
  /** Last changed first. */
  list: answers<readonly AppDefinition[]>(),
  get: takes(idSchema).answers<AppDefinition | null>(),
  /** Stores a new app when the input has no id. */
  update: takes(appSchema).answers<AppDefinition>(),
  /** Fails while the app runs. Answers the apps that are left. */
  delete: takes(idSchema).answers<readonly AppDefinition[]>(),
  duplicate: takes(idSchema).answers<AppDefinition>(),
  /**
   * Starts the app's workflow as a task, with the values of the form by their keys. Fails while an
   * earlier run of the app goes on.
   */
  run: takes(() =>
    z.object({
      id: z.string().min(1),
      values: z.record(z.string(), z.unknown()),
      attachments: z.array(attachmentSchema()).optional(),
    }),
  ).answers<Task>(),
  /** Newest first; 100 unless `limit` says otherwise. */
  runs: takes(() => idSchema().extend({ limit: z.int().min(1).max(500).optional() })).answers<
    readonly Task[]
  >(),
  /** An entry for each app that ever ran. */
  runStats: answers<readonly AppRunStats[]>(),
  categoriesList: answers<readonly AppCategory[]>(),
  categoriesCreate: takes(() => z.object({ name: categoryName() })).answers<AppCategory>(),
  categoriesUpdate: takes(() => idSchema().extend({ name: categoryName() })).answers<AppCategory>(),
  /** Its apps stay, without a category. */
  categoriesDelete: takes(idSchema).answers<{ readonly id: string }>(),
});
