import { factsOf } from '#shared/agent/actions';

import type { ToolOutcome, ToolRun } from '../tool';
import { observe } from './outcome';
import { TOOL_HANDLERS } from './tool-handlers';
import { hasLooked, lookAhead } from './workspace-changes';

/**
 * Carries out an action that the guard has let through. It throws for paths outside the workspace,
 * for what is protected, and when the disk or the sandbox fails; everything else is an observation.
 */
export async function executeTool(run: ToolRun): Promise<ToolOutcome> {
  const { action } = run.action;
  if (action === 'finish') return observe('Unknown action "finish".');
  const outcome = await TOOL_HANDLERS[action](run);
  const { isForFiles } = factsOf(run.action);
  if (isForFiles && (outcome.edits > 0 || !hasLooked(run))) lookAhead(run);
  return outcome;
}
