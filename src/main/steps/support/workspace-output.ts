import { hash } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { dirname, relative, sep } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import type { StepContext } from '#shared/workflow/step-context';

import { fileChangeRepo } from '../../database/repos/file-change-repo';
import { resolveInWorkspace } from '../../security/path-guard';
import { isProtectedPlace } from '../../workspaces/files/protection';
import { hashFile } from '../../workspaces/files/read-file';

/** What git keeps there can make it run programs. Names of files may come from anywhere. */
const OF_GIT = ['.git', '.git/**'];

/**
 * Writes a file that a step makes, with its folders, and never outside of the run's workspace. It
 * stands among the files of the task. Answers its path as seen from the workspace.
 */
export async function writeToWorkspace(
  { workspaceDir, task }: Pick<StepContext, 'workspaceDir' | 'task'>,
  path: string,
  contents: string | Uint8Array,
): Promise<string> {
  if (!workspaceDir) throw new Error('This run has no workspace folder.');
  const file = resolveInWorkspace(workspaceDir, path);
  if (await isProtectedPlace(workspaceDir, file, OF_GIT)) {
    throw new Error('Only git itself may write there.');
  }
  const name = relative(workspaceDir, file).replaceAll(sep, '/');
  const beforeHash = await hashFile(file);
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, contents);
  fileChangeRepo.record(task.id, {
    file: name,
    beforeHash,
    afterHash: hash('sha256', contents),
    timestamp: new Date().toISOString(),
  });
  return name;
}
