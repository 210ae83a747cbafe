/*
 * Works out whom an AI call's cost is booked to. The id in the call is looked up among the tasks
 * first and among the project specs second, and the project follows from whichever record is
 * found. Where a record is missing, its place is taken by null, an id or a fixed label.
 */
import type { CostAttribution, PlannedAiCall } from '#shared/governance/cost-quality';

import { safeParse } from '../database/client';
import { appRepo } from '../database/repos/app-repo';
import { projectRepo } from '../database/repos/project-repo';
import { projectSpecRepo } from '../database/repos/project-spec-repo';
import { taskRepo } from '../database/repos/task-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { LOCAL_WORKSPACE } from './usage-report';

/** Whom the cost of a call belongs to, through the task that it is made for. */
export function attributeCall(call: PlannedAiCall): CostAttribution {
  const { providerId, providerName, model } = call;
  const task = call.taskId ? taskRepo.get(call.taskId) : null;
  // The build of a project makes its calls for one spec after the other.
  const spec = call.taskId && !task ? projectSpecRepo.get(call.taskId) : null;
  const projectId = task?.projectId ?? spec?.projectId;
  const project = projectId ? projectRepo.get(projectId) : null;
  // Only a non-empty string counts as an app id; anything else books the call to no app.
  const givenAppId = task?.input?.['appId'];
  const appId = typeof givenAppId === 'string' && givenAppId ? givenAppId : null;
  return {
    workspaceId: LOCAL_WORKSPACE.id,
    workspaceName: LOCAL_WORKSPACE.name,
    projectId: project?.id ?? null,
    projectName: project?.name ?? null,
    workflowId: task?.workflowId ?? 'unattributed',
    workflowName: task ? workflowName(task.workflowId) : 'Direct AI action',
    appId,
    appName: appId && (appRepo.get(appId)?.name ?? null),
    providerId,
    providerName,
    model,
  };
}

function workflowName(id: string): string {
  // Object() turns a null definition into an empty object, so taking the name from it cannot
  // throw. A name that is blank or no string gives way to the id.
  const definition = safeParse<unknown>(workflowRepo.get(id)?.jsonContent, null);
  const { name }: { name?: unknown } = Object(definition);
  return (typeof name === 'string' && name.trim()) || id;
}
