/*
 * Creates, replaces, deletes and renames files and creates folders on behalf of the model. Each
 * tool checks its arguments, then the state of the workspace, and reports one edit only if
 * something changed. Contents and deletions go through applyChange, while renaming and creating
 * folders act on the disk directly after assertChangeable. Ordinary failures become observations
 * that say what to do instead.
 */
import { mkdir, stat } from 'node:fs/promises';
import { relative, sep } from 'node:path';

import { messageOf } from '#shared/errors';

import { nearestExistingAncestor } from '../../../security/path-guard';
import { exists, renameWorkspaceEntry } from '../../../workspaces/files/entry-operations';
import { logAgent } from '../../log-agent';
import { safeResolve } from '../../safe-resolve';
import type { AgentTool } from '../../tool';
import { observe } from '../outcome';
import { applyChange, assertChangeable } from './changes';
import { readTextFile } from './text-file';

export const writeFile: AgentTool = async (run) => {
  const { context, root, action, seenFiles } = run;
  const { path, contents } = action;
  if (!path || contents === undefined) {
    return observe('write_file requires "path" and "contents".');
  }
  const place = safeResolve(root, path);
  // Has to be asked before the write, after which the file would exist in either case and the log
  // could not tell "Created" from "Changed".
  const existed = await exists(place);
  if (await isFolder(place)) {
    // The answer reveals what stands at this path, so the check comes first. The same holds for
    // the two early answers below.
    await assertChangeable(run, path);
    // All that it holds would go, and what git ignores there has no way back.
    return observe(
      `write_file failed: ${path} is a folder. Name a file in it, or delete it first if a file has to take its place.`,
    );
  }
  // For a/b.txt/c.txt, where a/b.txt is a file, the nearest existing place is that file, and no
  // folder can be made under it.
  const above = nearestExistingAncestor(place);
  if (!existed && above && !(await isFolder(above))) {
    await assertChangeable(run, path);
    const file = relative(root, above).replaceAll(sep, '/');
    return observe(
      `write_file failed: ${file} is a file, and no folder. Choose another path, or delete it first if a folder has to take its place.`,
    );
  }
  // Only places on record are compared. If the file holds a, b and c, of which b was never seen,
  // contents of a and c give 2 as the first lost line. Blank lines don't count, and lines are
  // compared without outer white space, so a new indentation loses nothing. A file that is gone
  // counts as empty.
  const lost = seenFiles.knows(place)
    ? seenFiles.firstLost(place, (await readTextFile(place))?.text ?? '', contents)
    : undefined;
  if (lost !== undefined) {
    await assertChangeable(run, path);
    return {
      ...observe(
        `write_file failed: you have not read all that ${path} holds now, and would remove lines that you don't know. Change single passages with patch_file, or read on from line_start ${lost} before you replace the whole file. If nothing of it is needed any more, delete it first.`,
      ),
      obstacle: 'unread',
    };
  }
  const { changed, failure } = await applyChange(run, { path, contents, action: 'create' });
  if (failure) return observe(`write_file failed: ${failure}`);
  // The agent wrote the whole file, so its contents replace what was noted before. After a failure
  // this is not reached, and the old record stays.
  seenFiles.noteAll(place, contents);
  const title = existed ? 'Changed file' : 'Created file';
  logAgent(context, 'edit', title, `${path} (${contents.length} chars)`);
  return changed
    ? observe(`Wrote ${path}.`, 1)
    : observe(`${path} already matched the requested contents; no workspace change was made.`);
};

export const deleteFile: AgentTool = async (run) => {
  const { path } = run.action;
  if (!path) return observe('delete_file requires "path".');
  const { changed, failure } = await applyChange(run, { path, contents: '', action: 'delete' });
  if (failure) return observe(`delete_file failed: ${failure}`);
  if (!changed) return observe(`${path} was already absent; no workspace change was made.`);
  logAgent(run.context, 'edit', 'Deleted file', path);
  return observe(`Deleted ${path}.`, 1);
};

export const renameFile: AgentTool = async (run) => {
  const { path, new_path: newPath } = run.action;
  if (!path) return observe('rename_file requires "path".');
  if (!newPath) return observe('rename_file requires "new_path".');
  const source = safeResolve(run.root, path);
  const destination = safeResolve(run.root, newPath);
  // Compares the resolved places, so two spellings of one path count as identical.
  if (source === destination) {
    return observe(
      'rename_file source and destination are identical; no workspace change was made.',
    );
  }
  if (!(await exists(source))) return observe(`File not found: ${path}`);
  // A rename takes a file from one place and puts it at another, so both ends need permission.
  // This stands outside the try, so a refusal that is thrown passes on to the caller and does not
  // become a failed rename.
  for (const end of [path, newPath]) await assertChangeable(run, end);
  try {
    await renameWorkspaceEntry(source, destination);
  } catch (error) {
    return observe(`rename_file failed: ${messageOf(error)}`);
  }
  logAgent(run.context, 'edit', 'Renamed file', `${path} → ${newPath}`);
  return observe(`Renamed ${path} to ${newPath}.`, 1);
};

export const createDirectory: AgentTool = async (run) => {
  const { path } = run.action;
  if (!path) return observe('create_directory requires "path".');
  const folder = safeResolve(run.root, path);
  if (await isFolder(folder)) {
    return observe(`Directory ${path} already exists; no workspace change was made.`);
  }
  await assertChangeable(run, path);
  // Creates missing parent folders as well.
  await mkdir(folder, { recursive: true });
  logAgent(run.context, 'edit', 'Created directory', path);
  return observe(`Created directory ${path}.`, 1);
};

/**
 * False for a missing path too. stat follows links, so a link to a folder counts as a folder.
 */
const isFolder = async (path: string): Promise<boolean> =>
  (await stat(path).catch(() => undefined))?.isDirectory() ?? false;
