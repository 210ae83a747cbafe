/*
 * Turns the result of a backup import into one status text and its tone. Any error gives the tone
 * 'error' and a text that leads to the first problem. Without errors, the count chooses between a
 * success text and a note that nothing was new. Replaced names are added by a helper that shortens
 * long lists.
 */
import type { BackupImportResult, ImportStrategy } from '#shared/records/backup';
import { counted } from '#shared/text/counted';

const NAMED = 3;
const enumeration = new Intl.ListFormat('en-GB');

/** What came of an import, for the page's status line. */
export function importOutcome(
  { importedCount, conflicts, errors }: BackupImportResult,
  strategy: ImportStrategy,
): [text: string, tone: 'success' | 'error'] {
  const items = counted(importedCount, 'item');
  // The 'copy' strategy gets no sentence about replacing, whatever the conflicts hold.
  const replaced = strategy === 'copy' ? '' : replacedText(conflicts);
  const [first] = errors;
  if (first !== undefined) {
    const all = errors.length === 1 ? '' : ` ${counted(errors.length, 'problem')}, the first:`;
    return [`Imported ${items}.${all} ${first}${replaced}`, 'error'];
  }
  return importedCount > 0
    ? [`Imported ${items} successfully.${replaced}`, 'success']
    : ['Nothing was imported: this file has nothing that is new here.', 'success'];
}

function replacedText(names: readonly string[]): string {
  if (names.length === 0) return '';
  const first = names.slice(0, NAMED).map((name) => `"${name}"`);
  // Five names give three in quotes and then "2 more"; exactly three give no such entry.
  const more = names.length > NAMED ? [`${names.length - NAMED} more`] : [];
  const history = names.length > 1 ? 'their histories' : 'its history';
  return ` Replaced ${enumeration.format([...first, ...more])}. What was there is in ${history}.`;
}
