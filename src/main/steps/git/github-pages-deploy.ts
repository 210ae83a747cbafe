/*
 * Builds the site inside the run's repository, finds the folder that holds the result, and
 * assembles the deployment in a temporary repository of its own, so that the run's checkout never
 * switches branches. The handler first brings in what the target branch holds, then lays the site
 * over it, and lets git's status decide whether there is anything to commit and push. The outcome
 * goes into the bag under one result key, for a skipped deployment as well. Whatever happens after
 * the temporary folder exists, it is removed at the end.
 */
import { mkdtemp, rm, writeFile, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { SimpleGit } from 'simple-git';

import { reachAddress, remoteAddress } from '#node/git/reach-remote';
import { asOperand, commitStaged, openRepository, succeeds } from '#node/git/repository';
import { boundedCapture } from '#node/processes/bounded-capture';
import { startProcess } from '#node/processes/start-process';
import { nativeEnvironment } from '#node/toolchains/toolchain-path';
import { messageOf } from '#shared/errors';
import { splitLogin } from '#shared/git/remote-address';
import type { StepContext } from '#shared/workflow/step-context';

import { stepResultKey } from '../../step-kit/result-keys';
import { failIfCancelled } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { ownCommits } from '../../webhook/deliveries/own-commits';
import { keptLogin } from '../../workspaces/git/kept-login';
import {
  copyDir,
  emptyDeploymentDir,
  githubPagesUrl,
  packageBuildCommand,
  plainDomain,
  resolvePublishDir,
} from './pages-site';
import { authorSettings, openWorkflowRepository, repoRelative } from './workflow-git';

const BUILD_TIMEOUT_MS = 900_000;
const MAX_BUILD_OUTPUT = 16 * 1024 * 1024;
const SHOWN_OUTPUT = 4000;

/** Builds the site of the run's repository and pushes it to the branch that GitHub Pages serves. */
export const handler: StepHandler = {
  type: 'GITHUB_PAGES_DEPLOY',
  async execute(step, context) {
    const { bag, log, signal, task, workspaceDir } = context;
    const opened = openWorkflowRepository(step, context, 'Publish GitHub Pages');
    const { inputs, folder: repoDir, git: repository, remote } = opened;
    const targetBranch = asOperand(inputs.textOr('targetBranch', 'Branch of the site', 'gh-pages'));
    const customDomain = inputs.text('customDomain');
    // An input that is absent counts as on, so cleaning and the .nojekyll file happen unless the
    // step turns them off.
    const isOn = (name: string) => step.inputs[name] == null || inputs.isOn(name);

    const written = inputs.command('buildCommand');
    // Detection needs an absent input or the word "auto" in any case. A command that is present
    // but empty stays empty and skips the build.
    const detects = step.inputs.buildCommand == null || written.command.toLowerCase() === 'auto';
    const command = detects ? await packageBuildCommand(repoDir) : written.command;
    if (command) {
      log.info(`Building site for GitHub Pages: ${command}`);
      await runCommand(command, repoDir, written.variables, signal);
    } else {
      log.info('No build command configured or detected; publishing existing static files.');
    }
    // Has to come after the build, which may be what creates the folder.
    const site = await resolvePublishDir(repoDir, workspaceDir, inputs.text('publishDir'));
    const publishDir = repoRelative(repoDir, site);
    const remoteUrl = await remoteAddress(repository, remote, true);
    if (!remoteUrl) throw new Error(`GitHub Pages deploy could not find remote "${remote}".`);

    const deployDir = await mkdtemp(join(tmpdir(), `orvane-pages-${task.id}-`));
    try {
      // What is published there may link to anywhere, and files are going to be written over it.
      const settings = [['core.symlinks', 'false'] as const, ...authorSettings(inputs)];
      const git = openRepository(deployDir, undefined, { signal, settings });
      await git.raw('init');
      // The address is stored without its login, which would otherwise stand in the config of the
      // temporary repository. The full address is handed to reachAddress instead.
      await git.raw('remote', 'add', 'origin', splitLogin(remoteUrl).address);
      // Credentials of the step win; the login kept for the run's repository is only looked up
      // without them.
      const credentials = opened.call.credentials ?? (await keptLogin(repoDir, remote, true));
      const reach = (run: (there: SimpleGit) => Promise<unknown>) =>
        reachAddress(remoteUrl, { folder: deployDir, signal, credentials }, run);

      // Comes before cleaning and copying, because the published files are the base that the new
      // site is compared with.
      const existed = await checkOutPages(git, targetBranch, reach);
      // Without cleaning, files that the site no longer has stay published.
      if (isOn('clean')) await emptyDeploymentDir(deployDir);
      await copyDir(site, deployDir, signal);
      if (isOn('noJekyll')) await writeFile(join(deployDir, '.nojekyll'), '');
      if (customDomain) await writeFile(join(deployDir, 'CNAME'), plainDomain(customDomain));
      // Read back after the copy, since the domain can come from the step, from the site itself or
      // from what was published before. No file means no custom domain.
      const domain = await readFile(join(deployDir, 'CNAME'), 'utf8').catch(() => '');
      const url = githubPagesUrl(remoteUrl, domain.trim());
      await git.raw('add', '--all');
      const files = (await git.status()).files.map(({ path }) => path);
      const result = { remote, targetBranch, publishDir, url };
      const key = stepResultKey(step, 'githubPages');
      // Leaving here still runs the cleanup below.
      if (files.length === 0) {
        const reason = 'No changes to publish';
        bag.results[key] = { deployed: false, skipped: true, reason, ...result, files };
        log.info(`GitHub Pages deploy skipped: ${targetBranch} already matches ${publishDir}.`);
        return;
      }
      const message = inputs.text('commitMessage') || `deploy: publish GitHub Pages for ${task.id}`;
      const commit = await commitStaged(git, message);
      // The last chance to stop before anything becomes visible on the remote.
      failIfCancelled(context);
      // With a lease, git refuses the push if the remote branch has moved since the fetch. A
      // branch started from nothing is pushed without force, so git also refuses it if the branch
      // does exist with another history.
      const lease = existed ? ['--force-with-lease'] : [];
      const target = `HEAD:refs/heads/${targetBranch}`;
      // Remembered before the push, so that the commit is already known when a delivery about it
      // comes in.
      ownCommits.remember(task.workflowId, commit);
      await reach((there) => there.raw('push', '--progress', 'origin', target, ...lease));
      bag.results[key] = { deployed: true, skipped: false, ...result, commit, files };
      log.info(
        `GitHub Pages deploy complete: ${files.length} file(s) published to ${remote}/${targetBranch}${url ? ` (${url})` : ''}.`,
      );
    } finally {
      await removeDeployDir(deployDir, context);
    }
  },
  summary: (settings) => ({
    remote: settings.shown('remote', 'origin'),
    targetBranch: settings.shown('targetBranch', 'gh-pages'),
    buildCommand: settings.shown('buildCommand', 'auto'),
    publishDir: settings.shown('publishDir', 'auto-detect'),
    customDomain: settings.shown('customDomain', 'none'),
  }),
};

/** Starts from what is published now, or from nothing. Answers whether there was something. */
async function checkOutPages(
  git: SimpleGit,
  branch: string,
  reach: (run: (there: SimpleGit) => Promise<unknown>) => Promise<unknown>,
): Promise<boolean> {
  // Both steps must succeed. A failed fetch is taken as "nothing published", whatever the cause,
  // and leads to a branch without parents.
  const fetched =
    (await succeeds(
      reach((there) => there.raw('fetch', '--depth', '1', '--progress', 'origin', branch)),
    )) && (await succeeds(git.raw('checkout', '-B', branch, 'FETCH_HEAD')));
  if (!fetched) await git.raw('checkout', '--orphan', branch);
  return fetched;
}

async function runCommand(
  command: string,
  cwd: string,
  variables: Readonly<Record<string, string>>,
  signal: AbortSignal,
): Promise<void> {
  // Output is gathered per stream for the error message alone; a build that succeeds leaves none
  // of it behind.
  const output = {
    stdout: boundedCapture(0, SHOWN_OUTPUT),
    stderr: boundedCapture(0, SHOWN_OUTPUT),
  };
  const { exitCode, stopped, error } = await startProcess(command, {
    cwd,
    env: nativeEnvironment(variables),
    label: 'site build',
    timeoutMs: BUILD_TIMEOUT_MS,
    maxOutput: MAX_BUILD_OUTPUT,
    signal,
    capture: { push() {}, text: () => '' },
    onOutput: (text, from) => output[from].push(text),
  }).outcome;
  // A build that was stopped has failed, even if it exited with 0.
  if (exitCode === 0 && !stopped) return;
  // The end is kept, where builds tend to name their error. With 3000 characters from each stream,
  // the last 1000 of stdout and all of stderr remain.
  const said = `${output.stdout.text()}${output.stderr.text()}`.trim().slice(-SHOWN_OUTPUT);
  throw new Error(
    [`Command failed: ${command}`, said || error?.message].filter(Boolean).join('\n'),
  );
}

/**
 * Only warns on failure: it runs in a finally block, where throwing would replace the real error
 * or fail a deployment that is already pushed.
 */
async function removeDeployDir(folder: string, { log }: StepContext): Promise<void> {
  try {
    await rm(folder, { recursive: true, force: true, maxRetries: 3 });
  } catch (error) {
    log.warn(`Could not completely clean up temp deploy directory: ${messageOf(error)}`);
  }
}
