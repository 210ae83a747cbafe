import type { BackupImportResult } from '#shared/records/backup';
import { counted } from '#shared/text/counted';

/** What came of an import, for the page's status line. */
export function importOutcome({
  importedCount,
  errors,
}: BackupImportResult): [text: string, tone: 'success' | 'error'] {
  const items = counted(importedCount, 'item');
  const [first] = errors;
  if (first !== undefined) {
    const all = errors.length === 1 ? '' : ` ${counted(errors.length, 'problem')}, the first:`;
    return [`Imported ${items}.${all} ${first}`, 'error'];
  }
  return importedCount > 0
    ? [`Imported ${items} successfully.`, 'success']
    : ['Nothing was imported: this file has nothing that is new here.', 'success'];
}
