/*
 * Resolves the repositories that a step asks for, and prepares them one after another, the primary
 * first. Preparing means reusing the checkout at the target folder or cloning it in a worker, then
 * indexing it where that is wanted. The workspace mode decides between reusing and cloning, and
 * which existing folders are an error. The resulting records go into the bag only after all
 * repositories are ready. Targets cloned by an unfinished step are remembered for each run, so
 * that a retry can replace them.
 */
import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { sanitizeGitError } from '#node/git/git-environment';
import { holdsRepository } from '#node/git/repository';
import { NonRetryableError } from '#shared/errors';
import { withoutLogin } from '#shared/git/remote-address';
import { oneOf } from '#shared/one-of';
import { counted } from '#shared/text/counted';
import type { GitCredentials, RepositorySummary } from '#shared/worker-calls/git';
import { WORKER_OPS } from '#shared/worker-calls/operations';
import { isRecord, plainText } from '#shared/workflow/json-value';
import type { RunTask, StepContext } from '#shared/workflow/step-context';

import {
  type ResolvedRepository,
  resolveRepositories,
} from '../../engine/records/resolve-repositories';
import { isWithinWorkspaces } from '../../security/path-guard';
import { isYes } from '../../step-kit/input-values';
import { markSkippedOutputs, stepOutputKey } from '../../step-kit/result-keys';
import { failIfCancelled } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { workerPool } from '../../workers/worker-pool';
import { keepLogin } from '../../workspaces/git/kept-login';
import { cloneLogins } from './clone-logins';
import { resolveGitCredentials } from './workflow-git';

const CLONE_SILENCE_MS = 600_000;

/** What later steps read of a repository. */
interface RepositoryRecord {
  readonly name: string;
  readonly url: string;
  /**
   * Null stands for the remote's default branch.
   */
  readonly branch: string | null;
  readonly primary: boolean;
  /**
   * The run's workspace for the primary repository, but the parent folder of the checkout for a
   * supporting one.
   */
  readonly workspaceDir: string;
  readonly repoDir: string;
  readonly reused: boolean;
  /**
   * Null when the repository was not indexed.
   */
  readonly summary: RepositorySummary | null;
}

interface Options {
  readonly mode: WorkspaceMode;
  readonly intoRoot: boolean;
  readonly indexesAll: boolean;
  readonly credentials?: GitCredentials;
}

/** Brings the repositories of a run into its workspace, and publishes where they are. */
export const handler: StepHandler = {
  type: 'REPOSITORY_CLONE',
  async execute(step, context) {
    const { bag, log, task, workspaceDir } = context;
    const inputs = new StepInputs(step.inputs, context);
    const resolved = resolveRepositories(step.inputs, context);
    // Without a marked primary, the first repository takes that role.
    const primary = resolved.find((repository) => repository.primary) ?? resolved[0];
    if (!primary) {
      log.warn('No repository sources resolved; skipping repository preparation.');
      markSkippedOutputs(step, context);
      return;
    }
    // Checked only now, because a run without repositories needs no workspace.
    if (!workspaceDir) throw new Error('This run has no workspace folder to clone into.');
    const options: Options = {
      mode: repositoryWorkspaceMode(inputs, context),
      intoRoot: inputs.isOn('cloneIntoWorkspaceRoot'),
      indexesAll: inputs.isOn('indexAll'),
      credentials: resolveGitCredentials(inputs),
    };
    log.info(`Preparing ${counted(resolved.length, 'Git repository')}...`);

    // The primary must come first: it may be cloned into the workspace root, and the supporting
    // ones are placed in a folder below that root. The flag is set here because the choice may
    // have been made by position alone.
    const first = await prepare({ ...primary, primary: true }, options, context);
    const records = [first];
    for (const repository of resolved) {
      // Compares identity, which works because the primary is an element of this same list.
      if (repository === primary) continue;
      records.push(await prepare({ ...repository, primary: false }, options, context));
    }
    // Reached only when everything succeeded. After a failure the set stays for the next attempt;
    // after a success, this run's checkouts no longer count as replaceable leftovers.
    clonedByRun.delete(task);

    bag.repositoryUrl = first.url;
    // Copies: the records of a run write each value in full only once.
    if (first.summary) bag.repositorySummary = { ...structuredClone(first.summary) };
    bag.results.primaryRepository = structuredClone(first);
    bag.results[stepOutputKey(step, 'repositories')] = records;
    log.info(`Repository preparation complete. Primary repository: ${first.name}.`);
  },
  summary: ({ inputs, context }) =>
    resolveRepositories(inputs, context)
      .map(({ name, branch, url, primary }) => {
        const isRoot = primary && isYes(inputs.cloneIntoWorkspaceRoot);
        return `${primary ? 'primary' : 'supporting'} ${name} (branch=${branch || 'remote default'}, target=${isRoot ? 'task root' : 'repo folder'}, url=${withoutLogin(url)})`;
      })
      .join('; ') || 'No repository source resolved.',
};

async function prepare(
  repository: ResolvedRepository,
  options: Options,
  context: StepContext,
): Promise<RepositoryRecord> {
  // Asked before each repository, so a cancelled run does not start another clone.
  failIfCancelled(context);
  const { log, signal, workspaceDir } = context;
  const { name, url, branch, primary } = repository;
  const role = primary ? 'primary' : 'supporting';
  const target = repositoryCheckoutDir(context, repository, options.intoRoot);
  // The mode "fresh" clones even when a repository is already there.
  const reused = options.mode !== 'fresh' && holdsRepository(target);
  if (reused) log.info(`Reusing ${role} repository "${name}" at ${target}.`);
  const repoDir = reused ? target : await clone(repository, target, options, context);

  let summary: RepositorySummary | null = null;
  // The primary is indexed in any case, supporting ones only on request.
  if (primary || options.indexesAll) {
    log.info(`Indexing repository "${name}"...`);
    const folder = { workspaceDir: repoDir };
    summary = await workerPool.call('git', WORKER_OPS.git.index, folder, { signal });
    log.info(`"${name}" detected framework: ${summary.framework} (${summary.fileCount} files).`);
  }
  return {
    name,
    url: withoutLogin(url),
    branch: branch || null,
    primary,
    workspaceDir: primary ? workspaceDir : dirname(target),
    repoDir,
    reused,
    summary,
  };
}

/** The clones of a run whose step has not succeeded yet: its next attempt may replace them. */
const clonedByRun = new WeakMap<RunTask, Set<string>>();

async function clone(
  { name, url, branch, primary }: ResolvedRepository,
  target: string,
  { mode, intoRoot, credentials }: Options,
  { log, signal, task, workspaceDir }: StepContext,
): Promise<string> {
  // No repository was found at the target, or this function would not have been called in this
  // mode.
  if (mode === 'reuse') {
    throw new Error(
      `Repository "${name}" is not available at ${target}. Run the workflow once with cloning enabled, or use workspaceMode "reuse-or-clone".`,
    );
  }
  // Protects files that belong to no checkout. The mode "fresh" skips this test and leaves the
  // matter to replacesExisting below.
  if (mode === 'reuse-or-clone' && (await directoryHasContent(target))) {
    throw new Error(
      `Cannot clone repository "${name}" into ${target} because the folder already exists and is not a Git checkout.`,
    );
  }
  const role = primary ? 'primary' : 'supporting';
  const from = branch ? `branch "${branch}"` : 'default remote branch';
  log.info(
    `Cloning ${role} repository "${name}" from ${withoutLogin(url)} (${from}) into ${target}...`,
  );
  const cloned = clonedByRun.get(task) ?? new Set();
  // An existing target may be replaced if it lies within the workspaces, or if an earlier attempt
  // of this same step cloned it. Any other folder is not marked as replaceable.
  const payload = {
    repositoryUrl: url,
    workspaceDir: primary ? workspaceDir : dirname(target),
    ...(branch && { branch }),
    cloneIntoWorkspaceRoot: primary && intoRoot,
    targetDir: target,
    replacesExisting: isWithinWorkspaces(target) || cloned.has(target),
    credentials,
  };
  try {
    const { repoDir } = await workerPool.call('git', WORKER_OPS.git.clone, payload, {
      timeoutMs: CLONE_SILENCE_MS,
      signal,
      onProgress: (message) => log.info(message),
    });
    // Noted right after the clone, before the logins are kept: if one of the next lines or a later
    // repository fails, the retry may replace this checkout.
    clonedByRun.set(task, cloned.add(target));
    await keepLogin(repoDir, url);
    cloneLogins.remember(task, repoDir, url, credentials);
    return repoDir;
  } catch (error) {
    // The error is cleaned with the credentials at hand before its text is used, and the final
    // error is built from the cleaned message as well.
    const failure = sanitizeGitError(error, credentials);
    // Another attempt finds no other branches.
    const isFinal = failure.message.includes('The repository has no branch');
    throw isFinal ? new NonRetryableError(failure.message) : failure;
  }
}

const WORKSPACE_MODES = ['fresh', 'reuse', 'reuse-or-clone'] as const;
type WorkspaceMode = (typeof WORKSPACE_MODES)[number];

/** The step decides; else a run that continues another goes on with its checkouts. */
function repositoryWorkspaceMode(inputs: StepInputs, { task }: StepContext): WorkspaceMode {
  // Input of any other shape counts as having no settings.
  const run = isRecord(task.input) && isRecord(task.input._orvane) ? task.input._orvane : {};
  const ofRun = plainText(run.workspaceMode).trim().toLowerCase();
  // The step's own choice comes first, then the mode of the run, then "fresh". The run's value is
  // trimmed and lowercased, so " Reuse " counts as "reuse".
  return inputs.choice('workspaceMode', WORKSPACE_MODES, oneOf(ofRun, WORKSPACE_MODES, 'fresh'));
}

/**
 * For a repository named "api", the primary goes to "api" in the workspace, or to the workspace
 * itself, and a supporting one to "repositories/api".
 */
function repositoryCheckoutDir(
  { workspaceDir }: StepContext,
  { name, primary }: ResolvedRepository,
  intoRoot: boolean,
): string {
  if (!primary) return join(workspaceDir, 'repositories', name);
  return intoRoot ? workspaceDir : join(workspaceDir, name);
}

/**
 * A folder that is missing or cannot be read counts as empty, so the clone goes ahead and reports
 * any real problem itself.
 */
const directoryHasContent = (folder: string): Promise<boolean> =>
  readdir(folder).then(
    (entries) => entries.length > 0,
    () => false,
  );
