import type { BackupImportResult } from '#shared/records/backup';

const count = (number: number, one: string) =>
  `${number.toLocaleString()} ${one}${number === 1 ? '' : 's'}`;

/** What came of an import, for the page's status line. */
export function importOutcome({
  importedCount,
  errors,
}: BackupImportResult): [text: string, tone: 'success' | 'error'] {
  const items = count(importedCount, 'item');
  const [first] = errors;
  if (first !== undefined) {
    const all = errors.length === 1 ? '' : ` ${count(errors.length, 'problem')}, the first:`;
    return [`Imported ${items}.${all} ${first}`, 'error'];
  }
  return importedCount > 0
    ? [`Imported ${items} successfully.`, 'success']
    : ['Nothing was imported: this file has nothing that is new here.', 'success'];
}
