import { Id } from '../../core/ids';
import { getDb, getRawDb } from '../client';
import { settings } from '../schema/settings';

/** Texts under dotted keys: settings, and the small state of services. */
export const settingsRepo = {
  get: (key: string): string | undefined => getDb().one(settings, { key })?.value,

  /** The stored pairs among these keys, read at once. */
  pick(keys: readonly string[]): Record<string, string> {
    return toRecord(getDb().list(settings, { where: { key: keys } }));
  },

  all: (): Record<string, string> => toRecord(getDb().list(settings)),

  /** The values of all keys that begin so, in the order in which they were first stored. */
  startingWith: (beginning: string): string[] =>
    getRawDb()
      .prepare('SELECT value FROM settings WHERE substr(key, 1, ?) = ? ORDER BY rowid')
      .all(beginning.length, beginning)
      .map(({ value }) => String(value)),

  /** In the order in which they were first stored. */
  keysStartingWith: (beginning: string): string[] =>
    getRawDb()
      .prepare('SELECT key FROM settings WHERE substr(key, 1, ?) = ? ORDER BY rowid')
      .all(beginning.length, beginning)
      .map(({ key }) => String(key)),

  set(key: string, value: string): void {
    if (getDb().update(settings, { key }, { value }) > 0) return;
    getDb().insert(settings, { id: Id.setting(), key, value });
  },

  remove: (key: string): void => void getDb().delete(settings, { key }),

  removeStartingWith: (beginning: string): void =>
    void getRawDb()
      .prepare('DELETE FROM settings WHERE substr(key, 1, ?) = ?')
      .run(beginning.length, beginning),
};

function toRecord(rows: readonly { key: string; value: string }[]): Record<string, string> {
  return Object.fromEntries(rows.map(({ key, value }) => [key, value]));
}
