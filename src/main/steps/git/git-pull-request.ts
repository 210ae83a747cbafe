/*
 * Opens a pull request on GitHub or a merge request on GitLab for a branch of the run's
 * repository. The address of the remote decides which platform it is, and that platform's entry in
 * PLATFORMS gives the wording and the function that opens the request. Remote, title, branches and
 * token are checked before the host is asked for anything. What the host answers goes into the
 * run's results under the step's key.
 */
import { remoteAddress } from '#node/git/reach-remote';
import { asOperand, currentBranch } from '#node/git/repository';
import { NonRetryableError } from '#shared/errors';
import { withoutLogin } from '#shared/git/remote-address';

import { stepResultKey } from '../../step-kit/result-keys';
import { failIfCancelled } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { ownCommits } from '../../webhook/deliveries/own-commits';
import { createGithubPr, createGitlabMr, parseRemoteUrl, resolveToken } from './pull-request-host';
import { isSetTo, openWorkflowRepository } from './workflow-git';

/**
 * Keyed by the platform that parseRemoteUrl answers with. A further platform needs an entry here
 * whose open function takes the same arguments and answers with url and number.
 */
const PLATFORMS = {
  github: { name: 'GitHub', variable: 'GITHUB_TOKEN', what: 'pull request', open: createGithubPr },
  gitlab: { name: 'GitLab', variable: 'GITLAB_TOKEN', what: 'merge request', open: createGitlabMr },
};

/** Asks for the review of a branch that the remote already has. */
export const handler: StepHandler = {
  type: 'GIT_PULL_REQUEST',
  async execute(step, context) {
    const { bag, log, signal, task } = context;
    const { inputs, git, remote } = openWorkflowRepository(step, context, 'Create pull request');
    const address = await remoteAddress(git, remote, true);
    if (!address) throw new Error(`Create pull request could not find remote "${remote}".`);
    const reference = parseRemoteUrl(address);
    if (!reference) {
      throw new Error(
        `Create pull request could not parse the repository from remote URL "${withoutLogin(address)}".`,
      );
    }
    const title = inputs.text('title');
    if (!title) throw new Error('Create pull request requires a title.');
    const head = inputs.textOr('sourceBranch', 'Branch with the changes', await currentBranch(git));
    const base = inputs.textOr('targetBranch', 'Branch that takes them', 'main');
    if (!head) {
      throw new Error(
        'Create pull request could not resolve the source branch. Set "Source branch" or run a Create Branch step first.',
      );
    }
    // Checked after the defaults are filled in: on a checked-out "main" with both fields empty,
    // head and base are both "main" and the step ends here.
    if (head === base) {
      throw new Error(
        `Source and target branch are both "${base}"; nothing to open a pull request for.`,
      );
    }
    const { platform, owner, repo } = reference;
    const { name, variable, what, open } = PLATFORMS[platform];
    const token = resolveToken(inputs.text('token'), reference);
    if (!token) {
      throw new NonRetryableError(
        `Create pull request needs a ${name} access token. Provide one in the step's Token field or set the ${variable} environment variable.`,
      );
    }
    failIfCancelled(context);
    // A head that the local repository can't resolve gives an empty string, and the request is
    // opened without noting a commit. The note comes before the request, because the host may
    // report the commit while the call is still running.
    const commit = await git.revparse([asOperand(head)]).catch(() => '');
    if (commit) ownCommits.remember(task.workflowId, commit.trim());
    log.info(`Opening ${what} "${head}" → "${base}" on ${owner}/${repo}...`);
    const draft = isSetTo(step, 'draft', 'true');
    const body = inputs.rendered('body');
    const { url, number } = await open(
      reference,
      { title, body, head, base, draft, token },
      signal,
    );
    bag.results[stepResultKey(step, 'pullRequest')] = { platform, url, number, head, base, title };
    log.info(`Pull request #${number} opened: ${url}`);
  },
};
