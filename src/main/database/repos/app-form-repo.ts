import type { AppFormDefinition } from '#shared/records/app';

import { getDb, now, safeParse } from '../client';
import { appFormDefinitions } from '../schema/apps';
import type { RecordOf } from '../table';

export type AppFormInput = Pick<AppFormDefinition, 'id' | 'name'> &
  Partial<Pick<AppFormDefinition, 'description' | 'enabled' | 'fields' | 'layout'>>;

/** Forms that apps share. */
export const appFormRepo = {
  /** Stores a form. A stored one keeps its state and its layout unless the input has others. */
  upsert({ id, name, description = '', enabled, fields = [], layout }: AppFormInput) {
    const time = now();
    return toAppForm(
      getDb().upsert(
        appFormDefinitions,
        {
          id,
          name,
          description,
          enabled,
          fieldsJson: JSON.stringify(fields),
          layoutJson: layout ? JSON.stringify(layout) : undefined,
          createdAt: time,
          updatedAt: time,
        },
        ['createdAt'],
      ),
    );
  },

  get(id: string): AppFormDefinition | null {
    const row = getDb().one(appFormDefinitions, { id });
    return row && toAppForm(row);
  },

  /** Last changed first. */
  list: (): AppFormDefinition[] =>
    getDb()
      .list(appFormDefinitions, { order: ['updatedAt desc', 'rowid desc'] })
      .map(toAppForm),

  /** Apps that use the form go on with their own copies. */
  remove: (id: string): void => void getDb().delete(appFormDefinitions, { id }),
};

export const toAppForm = ({
  fieldsJson,
  layoutJson,
  ...row
}: RecordOf<typeof appFormDefinitions>): AppFormDefinition => ({
  ...row,
  fields: safeParse<AppFormDefinition['fields']>(fieldsJson, []),
  layout: safeParse<AppFormDefinition['layout']>(layoutJson, null),
});
