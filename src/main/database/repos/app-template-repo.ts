import type { AppTemplateContent, AppTemplateDefinition } from '#shared/records/app';
import { normalizeTemplatePresentation } from '#shared/records/template-presentation';

import { getDb, now, safeParse, toJson } from '../client';
import { appTemplateDefinitions } from '../schema/apps';
import type { RecordOf } from '../table';

export type AppTemplateInput = Pick<AppTemplateDefinition, 'id' | 'name'> &
  Partial<Pick<AppTemplateDefinition, 'description' | 'enabled' | 'template'>> & {
    /** Comes from outside, so that only what can be used of it is stored. Null clears it. */
    readonly presentation?: unknown;
  };

export const EMPTY_TEMPLATE: AppTemplateContent = { format: 'markdown', content: '' };

/** Templates for results. */
export const appTemplateRepo = {
  /** Stores a template. A stored one keeps its state and its presentation unless the input has others. */
  upsert(input: AppTemplateInput): AppTemplateDefinition {
    const { id, name, description = '', enabled, template = EMPTY_TEMPLATE, presentation } = input;
    const time = now();
    return toAppTemplate(
      getDb().upsert(
        appTemplateDefinitions,
        {
          id,
          name,
          description,
          enabled,
          templateJson: JSON.stringify(template),
          presentationJson:
            presentation === undefined
              ? undefined
              : toJson(normalizeTemplatePresentation(presentation) ?? null),
          createdAt: time,
          updatedAt: time,
        },
        ['createdAt'],
      ),
    );
  },

  get(id: string): AppTemplateDefinition | null {
    const row = getDb().one(appTemplateDefinitions, { id });
    return row && toAppTemplate(row);
  },

  /** Last changed first. */
  list: (): AppTemplateDefinition[] =>
    getDb()
      .list(appTemplateDefinitions, { order: ['updatedAt desc', 'rowid desc'] })
      .map(toAppTemplate),

  /** Apps that use the template go on with their own copies. */
  remove: (id: string): void => void getDb().delete(appTemplateDefinitions, { id }),
};

export const toAppTemplate = ({
  templateJson,
  presentationJson,
  ...row
}: RecordOf<typeof appTemplateDefinitions>): AppTemplateDefinition => ({
  ...row,
  template: safeParse(templateJson, EMPTY_TEMPLATE),
  presentation: normalizeTemplatePresentation(safeParse<unknown>(presentationJson, null)),
});
