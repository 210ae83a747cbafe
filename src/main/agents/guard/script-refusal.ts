import { readFile } from 'node:fs/promises';

import type { AgentAction } from '#shared/agent/actions';
import { definesScripts, findRefusedScript } from '#shared/agent/commands/project-scripts';
import {
  type AgentPermissionPolicy,
  isCommandAllowed,
  judgeCommand,
} from '#shared/agent/permissions';
import type { StepContext } from '#shared/workflow/step-context';

import { safeResolve } from '../safe-resolve';

/** Keeps how a file with scripts was before the agent changes it for the first time. */
export async function keepScripts(
  { path = '', new_path: newPath = '' }: AgentAction,
  { bag, workspaceDir }: StepContext,
): Promise<void> {
  for (const name of [path, newPath].filter(definesScripts)) {
    const file = safeResolve(workspaceDir, name);
    const kept = (bag.scriptsBeforeAgent ??= new Map());
    if (!kept.has(file)) kept.set(file, await readText(file));
  }
}

/**
 * What the agent may not run, it may not write into a script and run that. Answers why the command is
 * refused, if it is.
 */
export async function scriptRefusal(
  { command = '', background = false }: Pick<AgentAction, 'command' | 'background'>,
  { bag }: StepContext,
  policy: AgentPermissionPolicy,
): Promise<string | undefined> {
  const kept = [...(bag.scriptsBeforeAgent ?? [])];
  const files = await Promise.all(
    kept.map(async ([path, before]) => ({ path, before, now: await readText(path) })),
  );
  const refused = findRefusedScript(command, files, (inner) => {
    if (isCommandAllowed(policy, inner)) return undefined;
    const { verdict, reason, isServer } = judgeCommand(policy, inner);
    return verdict === 'unsafe' && !(background && isServer) ? reason : undefined;
  });
  return (
    refused &&
    `Command "${command}" was not run: the script "${refused.script}", which was changed in this run, runs "${refused.command}". ${refused.reason} Take it out of the script.`
  );
}

const readText = (file: string): Promise<string> => readFile(file, 'utf8').catch(() => '');
