import { messageOf } from '#shared/errors';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import {
  enabledSteps,
  type RunObstacle,
  type RunSurroundings,
  workflowObstacles,
} from '#shared/workflow/run-obstacles';

import { secretsRepo } from '../database/repos/secrets-repo';
import { hasConfiguredAgent } from '../providers/agent-configured';
import {
  pinnedTarget,
  subWorkflowCalls,
  validateTemplateReferences,
} from '../records/workflow-references';

/**
 * The one answer to whether a workflow can run on this machine now: what keeps it from that, with the
 * steps that it is about. None when it can run. The workflows that it calls count, too: their turn
 * comes when others have done things that cannot be undone.
 */
export function runObstacles(workflow: WorkflowDefinition): RunObstacle[] {
  const seen = new Set<string>();
  return obstaclesOf(workflow);

  function obstaclesOf(current: WorkflowDefinition): RunObstacle[] {
    seen.add(`${current.id}@${current.workflowVersion}`);
    const steps = enabledSteps(current.steps);
    return [
      ...workflowObstacles(current, surroundingsOf(current.id)),
      ...attempt(() => void validateTemplateReferences({ ...current, steps })),
      ...subWorkflowCalls({ ...current, steps }).flatMap(({ step, targetId, version }) =>
        attempt(() => {
          const called = pinnedTarget(step, targetId, version);
          return seen.has(`${called.id}@${called.workflowVersion}`) ? [] : obstaclesOf(called);
        }),
      ),
    ];
  }
}

function attempt(find: () => RunObstacle[] | void): RunObstacle[] {
  try {
    return find() ?? [];
  } catch (error) {
    return [{ kind: 'reference', reason: messageOf(error) }];
  }
}

/** What the steps of a workflow find here. */
export function surroundingsOf(workflowId: string): RunSurroundings {
  let secrets: Readonly<Record<string, string>> | undefined;
  const stored = () => [...secretsRepo.list(workflowId), ...secretsRepo.list()];
  return {
    hasAgent: hasConfiguredAgent(),
    hasSecret: (name) => {
      secrets ??= secretsRepo.getForWorkflow(workflowId);
      return Boolean(secrets[name]?.trim());
    },
    isSecretLost: (name) => stored().some(({ key, isLost }) => key === name && isLost === true),
  };
}
