import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { readRepository } from '#node/git/read-repository';
import { holdsRepository, succeeds } from '#node/git/repository';
import type { Task, TaskRetryMode, WorkAtRisk } from '#shared/records/task';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { isRecord, plainText } from '#shared/workflow/json-value';
import { allSteps } from '#shared/workflow/step-tree';

import { safeParse } from '../database/client';
import { taskRepo } from '../database/repos/task-repo';
import { isWithinWorkspaces } from '../security/path-guard';
import { effectiveWorkspaceDir } from '../tasks/task-workspace';
import { readStatus, STATUS } from '../workspaces/git/git-output';
import { repositoriesIn } from '../workspaces/git/repository';
import { recoveryPlan } from './retry-task';

/**
 * What a new run of the task would delete, because it clones anew: changed files, and commits that no
 * remote repository has. Without a mode, for the one that the recovery plan recommends.
 */
export async function workAtRisk(id: string, mode?: TaskRetryMode): Promise<WorkAtRisk> {
  const risk = { files: 0, commits: 0 };
  const task = taskRepo.get(id);
  if (!task || (mode ?? recoveryPlan(id)?.recommendedMode) === 'resume') return risk;
  const workspace = effectiveWorkspaceDir(id);
  // Elsewhere, a clone replaces nothing.
  if (!isWithinWorkspaces(workspace) || !clonesAnew(task)) return risk;
  for (const folder of await checkoutsIn(workspace)) {
    const git = await readRepository(folder);
    // A repository that was begun here is no clone.
    if (!(await succeeds(git.raw('remote', 'get-url', 'origin')))) continue;
    const own = ['rev-list', '--count', 'HEAD', '--branches', '--not', '--remotes'];
    risk.files += readStatus(await git.raw(...STATUS)).length;
    risk.commits += Number(await git.raw(...own).catch(() => 0));
  }
  return risk;
}

async function checkoutsIn(workspace: string): Promise<string[]> {
  const places = [workspace, join(workspace, 'repositories')].filter((place) => existsSync(place));
  const found = await Promise.all(
    places.map(async (place) => (await repositoriesIn(place)).map((name) => join(place, name))),
  );
  return [...(holdsRepository(workspace) ? [workspace] : []), ...found.flat()];
}

/** The step decides, else the run: one that continues another goes on with its checkouts. */
function clonesAnew({ workflowSnapshot, input }: Task): boolean {
  const workflow = safeParse<Partial<WorkflowDefinition> | null>(workflowSnapshot, null);
  const ofRun = isRecord(input?.['_orvane']) ? plainText(input['_orvane'].workspaceMode) : '';
  return allSteps(workflow?.steps ?? []).some(
    ({ type, inputs }) =>
      type === 'REPOSITORY_CLONE' &&
      !(plainText(inputs?.['workspaceMode']) || ofRun).trim().startsWith('reuse'),
  );
}
