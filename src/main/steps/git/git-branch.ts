import type { SimpleGit } from 'simple-git';

import { asOperand, isShallow, succeeds } from '#node/git/repository';
import type { StepContext } from '#shared/workflow/step-context';

import { stepResultKey } from '../../step-kit/result-keys';
import { failIfCancelled } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { ownCommits } from '../../webhook/deliveries/own-commits';
import { reachKnownRemote } from '../../workspaces/git/kept-login';
import { isSetTo, openWorkflowRepository } from './workflow-git';

type Reach = (
  command: (git: SimpleGit) => Promise<unknown>,
  blockTimeoutMs?: number,
) => Promise<unknown>;

/** How long a remote may take to say whether it has a branch. */
const ASK_TIMEOUT_MS = 15_000;

/** Creates a branch, or selects one that exists, and pushes it if it should. */
export const handler: StepHandler = {
  type: 'GIT_BRANCH',
  async execute(step, context) {
    const { bag, log, task } = context;
    const { inputs, git, remote, call } = openWorkflowRepository(step, context, 'Create branch');
    const name = asOperand(inputs.text('branch'));
    if (!name) throw new Error('Create branch requires a branch name.');
    const baseBranch = asOperand(inputs.text('baseBranch'));
    const checkedOut = !isSetTo(step, 'checkout', 'false');
    const pushed = isSetTo(step, 'push', 'true');

    if (baseBranch) {
      log.info(`Checking out base branch "${baseBranch}"...`);
      await checkOutBase(git, baseBranch, remote, (command) =>
        reachKnownRemote(remote, call, command),
      );
    }
    const isHere = await succeeds(git.raw('show-ref', '--verify', '--quiet', `refs/heads/${name}`));
    // The remote would refuse another branch of that name, and with it all work that was done there.
    const exists =
      isHere ||
      (await fetchBranch(git, name, remote, (command, blockTimeoutMs = call.blockTimeoutMs) =>
        reachKnownRemote(remote, { ...call, blockTimeoutMs }, command),
      ));
    if (exists) log.warn(`Branch "${name}" already exists; reusing it.`);
    if (exists && !isHere) await git.raw('branch', '--track', name, `${remote}/${name}`);
    if (checkedOut) await git.raw('checkout', ...(exists ? [name, '--'] : ['-b', name]));
    else if (!exists) await git.raw('branch', name);
    if (pushed) {
      ownCommits.remember(task.workflowId, (await git.revparse([name])).trim());
      await push(name, remote, context, call);
    }

    bag.results[stepResultKey(step, 'gitBranch')] = {
      branch: name,
      baseBranch: baseBranch || null,
      created: !exists,
      checkedOut,
      pushed,
    };
    log.info(
      `Branch "${name}" ${exists ? 'selected' : 'created'}${checkedOut ? ' and checked out' : ''}${pushed ? ' and pushed' : ''}.`,
    );
  },
};

/** A clone often holds one branch only: the base may have to be fetched. */
async function checkOutBase(
  git: SimpleGit,
  base: string,
  remote: string,
  reach: Reach,
): Promise<void> {
  const exists = (name: string) =>
    succeeds(git.raw('rev-parse', '--verify', '--quiet', `${name}^{commit}`));
  if (await exists(base)) {
    await git.raw('checkout', base, '--');
    return;
  }
  const theirs = `refs/remotes/${remote}/${base}`;
  if (!(await exists(theirs))) await fetchFrom(git, base, remote, reach);
  await git.raw('checkout', '-b', base, '--track', `${remote}/${base}`);
}

async function fetchFrom(git: SimpleGit, name: string, remote: string, reach: Reach) {
  const followed = await git.raw('config', '--get-all', `remote.${remote}.fetch`).catch(() => '');
  // Once the remote deletes a branch that is followed by name, nothing can be fetched any more.
  if (!/refs\/heads\/\*:/.test(followed)) {
    await git.raw('remote', 'set-branches', '--add', remote, name);
  }
  const depth = (await isShallow(git)) ? ['--depth', '1'] : [];
  await reach((there) => there.raw('fetch', ...depth, '--progress', remote, name));
}

/** Fetches a branch if the remote has it. A remote that cannot be asked keeps nobody from working. */
async function fetchBranch(
  git: SimpleGit,
  name: string,
  remote: string,
  reach: Reach,
): Promise<boolean> {
  if (!(await succeeds(git.raw('remote', 'get-url', remote)))) return false;
  const found = await reach(
    (there) => there.raw('ls-remote', '--heads', remote, `refs/heads/${name}`),
    ASK_TIMEOUT_MS,
  ).catch(() => '');
  if (!String(found).trim()) return false;
  await fetchFrom(git, name, remote, reach);
  return true;
}

async function push(
  name: string,
  remote: string,
  context: StepContext,
  call: Parameters<typeof reachKnownRemote>[1],
): Promise<void> {
  failIfCancelled(context);
  context.log.info(`Pushing branch "${name}" to ${remote} (set upstream)...`);
  await reachKnownRemote(remote, { ...call, pushes: true }, (there) =>
    there.raw('push', '--set-upstream', '--progress', remote, name),
  );
}
