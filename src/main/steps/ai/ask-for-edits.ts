import { relative, sep } from 'node:path';

import type { JsonRecord } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { resolveInWorkspace } from '../../security/path-guard';
import { exists } from '../../workspaces/files/entry-operations';
import type { FileEdit } from '../../workspaces/files/file-applier';
import { type CodeChange, readCodeChange } from '../support/code-change';
import { type FilesInView, viewFiles } from './files-in-view';

interface EditRequest {
  /** What the model is told of the run. */
  readonly prompt: string;
  /** The task or the errors. */
  readonly about: string;
  /** Sends the request, with the files in its context. */
  ask(prompt: string): Promise<Readonly<JsonRecord>>;
}

/**
 * Asks a model for changes of the run's files, and shows it those that it needs. A file that it has
 * not seen whole stays as it is: the rest of it would be lost. When it wants to change such a file,
 * it is shown that one too, and asked once more.
 */
export async function askForEdits(
  context: StepContext,
  { prompt, about, ask }: EditRequest,
): Promise<CodeChange> {
  const { log, workspaceDir } = context;
  const propose = async (files: FilesInView) => {
    const answer = await ask(`${prompt}\n\n${files.section}`);
    if (!Array.isArray(answer.edits)) throw new Error('The answer holds no list of edits.');
    const { summary, edits } = readCodeChange(answer, log.warn);
    return { summary, ...(await judge(workspaceDir, edits, files)) };
  };

  let change = await propose(await viewFiles(context, { prompt, about }));
  if (change.unseen.length > 0) {
    const { unseen, edits } = change;
    const wanted = [...unseen, ...edits.map(({ path }) => path)];
    const files = await viewFiles(context, { prompt, about, wanted });
    const added = unseen.filter((path) => files.whole.has(path));
    if (added.length > 0) {
      log.info(`Asking again with ${added.join(', ')}, which the model wants to change.`);
      change = await propose(files);
    }
  }
  for (const path of change.unseen) {
    log.warn(`Skipped file edit "${path}": the model could not be shown all of this file.`);
  }
  return change;
}

/** Which edits can be made, and the existing files that the model has not seen. */
async function judge(
  root: string,
  proposed: readonly FileEdit[],
  { whole, named }: FilesInView,
): Promise<{ readonly edits: FileEdit[]; readonly unseen: string[] }> {
  const edits: FileEdit[] = [];
  const unseen: string[] = [];
  for (const edit of proposed) {
    const path = pathBelow(root, edit.path);
    const seen = path && whole.get(path);
    const isWanted = edit.action === 'delete' && named.has(path ?? '');
    if (seen) {
      const contents = seen.encode(String(edit.contents)) ?? edit.contents;
      edits.push({ ...edit, path, contents });
    } else if (!path || isWanted || !(await exists(resolveInWorkspace(root, path)))) {
      edits.push(edit);
    } else {
      unseen.push(path);
    }
  }
  return { edits, unseen };
}

/** Nothing for a path outside of the folder: applying the edit tells why it is refused. */
function pathBelow(root: string, path: string): string | undefined {
  try {
    return relative(root, resolveInWorkspace(root, path)).replaceAll(sep, '/');
  } catch {
    return undefined;
  }
}
