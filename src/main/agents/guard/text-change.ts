import type { AgentAction } from '#shared/agent/actions';
import type { TextChange } from '#shared/agent/requests';

import { safeResolve } from '../safe-resolve';
import { readTextFile } from '../tools/files/text-file';

/** All windows get it. Nobody reads more before an answer. */
const MOST_TEXT = 1_000_000;

/** What an action would change in a text; undefined for what is no text, or too long to show. */
export async function textChangeOf(
  { action, path, old_str: old, new_str: replacement, contents }: AgentAction,
  root: string,
): Promise<TextChange | undefined> {
  if (action === 'patch_file') return shown(old, replacement);
  if (action !== 'write_file' || !path) return undefined;
  const file = await readTextFile(safeResolve(root, path)).catch(() => undefined);
  return file && !file.isText ? undefined : shown(file?.text ?? '', contents);
}

function shown(before = '', after = ''): TextChange | undefined {
  return before.length + after.length > MOST_TEXT ? undefined : { before, after };
}
