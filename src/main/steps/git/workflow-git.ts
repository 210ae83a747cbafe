import { isAbsolute, relative, sep } from 'node:path';

import type { GitSetting } from '#node/git/git-environment';
import { asOperand, holdsRepository, openRepository } from '#node/git/repository';
import type { GitCredentials } from '#shared/worker-calls/git';
import { AGENT_AUTHOR } from '#shared/workflow/agent-author';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { resolveInWorkspace } from '../../security/path-guard';
import { resolveWorkflowRepoDir } from '../support/run-repository';
import { StepInputs } from '../../step-kit/step-inputs';

/** What the steps that work with git have in common. */

/** What such a step starts from. `operation` names it in the failure when there is no repository. */
export function openWorkflowRepository(
  { inputs: configured }: WorkflowStep,
  context: StepContext,
  operation: string,
  blockTimeoutMs?: number,
) {
  const { signal } = context;
  const inputs = new StepInputs(configured, context);
  const folder = requireWorkflowRepoDir(context, operation);
  const settings = authorSettings(inputs);
  return {
    inputs,
    folder,
    /** Paths are names there, never patterns. */
    git: openRepository(folder, blockTimeoutMs, {
      signal,
      settings,
      env: { GIT_LITERAL_PATHSPECS: '1' },
    }),
    remote: asOperand(inputs.textOr('remote', 'Remote', 'origin')),
    /** For the commands that talk to the remote. */
    call: { folder, signal, settings, blockTimeoutMs, credentials: resolveGitCredentials(inputs) },
  };
}

/** How long a push and what belongs to it may be silent. */
export const WORKFLOW_GIT_TIMEOUT_MS = 90_000;

/** The run's repository. `operation` names the step in the failure when there is none. */
function requireWorkflowRepoDir(context: StepContext, operation: string): string {
  const folder = resolveWorkflowRepoDir(context);
  // Without a workspace, the folder would be that of the application itself.
  if (isAbsolute(folder) && holdsRepository(folder)) return folder;
  throw new Error(
    `${operation} requires a Git repository at ${folder || 'the workspace'}. Add a "Prepare Repositories" step or select a project folder with Git initialized.`,
  );
}

export function resolveGitCredentials(inputs: StepInputs): GitCredentials | undefined {
  const username = inputs.text('username');
  const token = inputs.text('token');
  return username && token ? { username, token } : undefined;
}

/** Whether an option is exactly this word, in any letter case. */
export const isSetTo = ({ inputs }: WorkflowStep, name: string, word: string): boolean =>
  plainText(inputs[name]).toLowerCase() === word;

/**
 * The commits of a step are the agent's, unless the step names somebody else. What people commit in
 * the repository later is theirs: nothing of this is written into it.
 */
export const authorSettings = (inputs: StepInputs): GitSetting[] => [
  ['user.name', inputs.text('authorName') || AGENT_AUTHOR.name],
  ['user.email', inputs.text('authorEmail') || AGENT_AUTHOR.email],
];

/** A path as git writes it: below the folder and with "/", or "." for the folder itself. */
export const repoRelative = (base: string, absolute: string): string =>
  relative(base, absolute).split(sep).join('/') || '.';

/** A path that a step names, the same way. Fails when it leads out of the repository. */
export const pathInRepository = (folder: string, path: string): string =>
  repoRelative(folder, resolveInWorkspace(folder, path));
