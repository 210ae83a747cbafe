import { oneOf } from '#shared/one-of';
import { isRecord, type JsonRecord, plainText } from '#shared/workflow/json-value';

import type { FileEdit } from '../../workspaces/files/file-applier';

export interface CodeChange {
  readonly summary: string;
  readonly edits: readonly FileEdit[];
}

/**
 * The changes that a model answered with. An edit that says nothing about the contents is left out
 * with a warning: taken as empty, it would erase the file.
 */
export function readCodeChange(
  { summary, edits }: Readonly<JsonRecord>,
  warn: (message: string) => void,
): CodeChange {
  const proposed = Array.isArray(edits) ? edits.filter(isRecord) : [];
  return {
    summary: plainText(summary),
    edits: proposed.flatMap((edit) => {
      const path = plainText(edit.path);
      const action = oneOf(edit.action, ['create', 'modify', 'delete'] as const, 'modify');
      if (action === 'delete') return { path, action, contents: '' };
      if (typeof edit.contents === 'string') return { path, action, contents: edit.contents };
      warn(`Skipped file edit "${path}": the model gave no contents for it.`);
      return [];
    }),
  };
}
