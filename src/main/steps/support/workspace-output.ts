import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import type { StepContext } from '#shared/workflow/step-context';

import { resolveInWorkspace } from '../../security/path-guard';
import { isProtectedPlace } from '../../workspaces/files/protection';

/** What git keeps there can make it run programs. Names of files may come from anywhere. */
const OF_GIT = ['.git', '.git/**'];

/** Writes a file that a step makes, with its folders, and never outside of the run's workspace. */
export async function writeToWorkspace(
  { workspaceDir }: Pick<StepContext, 'workspaceDir'>,
  path: string,
  contents: string | Uint8Array,
): Promise<void> {
  if (!workspaceDir) throw new Error('This run has no workspace folder.');
  const file = resolveInWorkspace(workspaceDir, path);
  if (await isProtectedPlace(workspaceDir, file, OF_GIT)) {
    throw new Error('Only git itself may write there.');
  }
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, contents);
}
