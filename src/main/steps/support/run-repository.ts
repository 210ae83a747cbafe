import { join } from 'node:path';

import { holdsRepository } from '#node/git/repository';
import { isRecord } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

/** The folder that a run works in: its main repository, or the workspace when it has none. */
export function resolveWorkflowRepoDir({ bag, workspaceDir }: StepContext): string {
  const { primaryRepository } = bag.results;
  const cloned = isRecord(primaryRepository) ? primaryRepository.repoDir : undefined;
  if (typeof cloned === 'string' && holdsRepository(cloned)) return cloned;
  const folder = join(workspaceDir, 'repo');
  return holdsRepository(folder) ? folder : workspaceDir;
}
