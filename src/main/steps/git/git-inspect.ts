/*
 * Answers one of four questions about a repository: its status, log, diff or blame. The handler
 * checks and bounds the inputs, gathers them in one `Inspection`, and picks the function for the
 * operation from a map. If the question reaches into the past and the clone is shallow, the
 * missing history is fetched first. What the function returns is published under the step's result
 * key together with the operation's name.
 */
import type { SimpleGit } from 'simple-git';

import { diffStatistics } from '#node/git/diff-statistics';
import { PLAIN_DIFF, readRepository } from '#node/git/read-repository';
import { readStart } from '#node/git/read-start';
import { isShallow } from '#node/git/repository';

import { stepOutputKey } from '../../step-kit/result-keys';
import { failIfCancelled } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { reachKnownRemote } from '../../workspaces/git/kept-login';
import { cloneLogins } from './clone-logins';
import { LOG_FORMAT, parseInspectionBlame, parseInspectionLog } from './inspection-output';
import { openWorkflowRepository, pathInRepository, repoRelative } from './workflow-git';

/** The lines of code that a blame quotes can be of any length. */
const MAX_BLAME_CHARACTERS = 2_000_000;

/**
 * What the four operations share. The revisions have been checked and the numbers bounded by the
 * time it is built, so the functions below use them as they are.
 */
interface Inspection {
  readonly git: SimpleGit;
  readonly folder: string;
  readonly workspaceDir: string;
  readonly signal: AbortSignal;
  /** Empty texts where the step names none. */
  readonly revision: string;
  readonly compareTo: string;
  readonly path: string;
  /**
   * Counts commits for a log and lines for a blame. The character limit below applies to the patch
   * of a diff.
   */
  readonly maxEntries: number;
  readonly maxCharacters: number;
}

/** Reads the run's repository without changing it. */
export const handler: StepHandler = {
  type: 'GIT_INSPECT',
  async execute(step, context) {
    const { bag, log, signal, workspaceDir } = context;
    // This `git` serves the check for a shallow clone and the fetch. The reading itself goes
    // through the separate instance made for the `Inspection`.
    const { inputs, folder, git, remote, call } = openWorkflowRepository(
      step,
      context,
      'Inspect Repository',
    );
    const operation = inputs.text('operation').toLowerCase() || 'status';
    const inspect = OPERATIONS.get(operation);
    if (!inspect) {
      throw new Error(`Inspect Repository does not support operation "${operation}".`);
    }
    const path = inputs.text('path');
    // `GIT_LITERAL_PATHSPECS` makes git take a path letter by letter, so a file named `a*.ts` does
    // not also match `ab.ts`.
    const inspection: Inspection = {
      git: await readRepository(folder, undefined, { signal, env: { GIT_LITERAL_PATHSPECS: '1' } }),
      folder,
      workspaceDir,
      signal,
      revision: inspectionRevision(inputs.text('revision'), 'revision'),
      compareTo: inspectionRevision(inputs.text('compareTo'), 'compareTo revision'),
      path: path && pathInRepository(folder, path),
      maxEntries: boundedInteger(inputs.number('maxEntries'), 50, 1, 200),
      maxCharacters: boundedInteger(inputs.number('maxCharacters'), 20_000, 1000, 100_000),
    };
    failIfCancelled(context);
    log.info(
      `Inspecting repository ${operation}${inspection.path && ` for ${inspection.path}`}...`,
    );
    // A log or a blame needs the history whatever the revision. A status or diff needs it only for
    // a revision other than `HEAD`: a diff against `main` fetches, a plain diff does not.
    const looksBack =
      ['log', 'blame'].includes(operation) || !['', 'HEAD'].includes(inspection.revision);
    if (looksBack && (await isShallow(git))) {
      // A clone of the run holds one commit, and git would take it for the whole history.
      log.info('Fetching the history...');
      // A login of the call comes first. Otherwise the one remembered from the run's clone is
      // used, which `find` gives out only if the remote is still on the same server.
      const credentials =
        call.credentials ?? (await cloneLogins.find(context.task, folder, remote));
      const loginAdvice = 'Write both into the address that the run clones.';
      await reachKnownRemote(remote, { ...call, credentials, loginAdvice }, (there) =>
        there.raw('fetch', '--unshallow', '--progress', remote),
      );
    }
    const key = stepOutputKey(step, 'repositoryInspection');
    // The fetch has to be over by now, or a log of a shallow clone would end after its few
    // commits.
    bag.results[key] = { operation, ...(await inspect(inspection)) };
    log.info(`Repository inspection complete; published results.${key}.`);
  },
  summary: (settings) => ({
    operation: settings.shown('operation', 'status'),
    revision: settings.shown('revision', 'working tree / HEAD'),
    compareTo: settings.shown('compareTo', 'none'),
    path: settings.shown('path', 'entire repository'),
    outputKey: settings.key('outputKey', 'repositoryInspection'),
  }),
};

/**
 * Being a Map, it finds nothing for a word such as `constructor`, which a plain object would
 * inherit.
 */
const OPERATIONS = new Map<string, (inspection: Inspection) => Promise<object>>([
  ['status', inspectStatus],
  ['log', inspectLog],
  ['diff', inspectDiff],
  ['blame', inspectBlame],
]);

/**
 * With a detached head no branch is checked out, so `branch` is null and not the text that git
 * gives in its place.
 */
async function inspectStatus({ git, folder, workspaceDir }: Inspection): Promise<object> {
  const status = await git.status();
  const { tracking, ahead, behind, staged, modified, created, deleted, renamed, conflicted } =
    status;
  return {
    repository: repoRelative(workspaceDir, folder),
    branch: status.detached ? null : status.current,
    tracking,
    ahead,
    behind,
    clean: status.isClean(),
    files: status.files.map(({ path, index, working_dir }) => ({
      path,
      index,
      workingTree: working_dir,
    })),
    staged,
    modified,
    created,
    deleted,
    renamed,
    conflicted,
  };
}

async function inspectLog({ git, revision, path, maxEntries }: Inspection): Promise<object> {
  const format = ['--date=iso-strict', '--no-show-signature', `--pretty=format:${LOG_FORMAT}`];
  // The `--` is there even without a path, so that git takes what stands before it for a revision
  // and never for a file of the same name.
  const range = [...present(revision), '--', ...present(path)];
  const output = await git.raw('log', `--max-count=${maxEntries}`, ...format, ...range);
  const commits = parseInspectionLog(output);
  return { revision: revision || 'HEAD', path: path || null, count: commits.length, commits };
}

async function inspectDiff(inspection: Inspection): Promise<object> {
  const { git, folder, signal, revision, compareTo, path, maxCharacters } = inspection;
  // From `main` and `work` comes `main...work`: what `work` changed since the two parted, without
  // what `main` gained meanwhile. With a revision alone, git compares it with the working tree;
  // with neither, it shows the changes that are not staged.
  const range = revision && compareTo ? `${revision}...${compareTo}` : revision;
  const what = [...present(range), '--', ...present(path)];
  // The statistics are asked for without the character limit, so the counts and the file list
  // cover the whole diff even when the patch is cut. Both calls get the same arguments and so
  // describe the same changes.
  const { files, insertions, deletions } = await diffStatistics(git, ...what);
  const patch = await readStart(folder, maxCharacters, signal, [
    'diff',
    '--no-color',
    ...PLAIN_DIFF,
    ...what,
  ]);
  return {
    base: revision || null,
    compareTo: compareTo || null,
    path: path || null,
    changedFiles: files.length,
    insertions,
    deletions,
    files,
    patch: patch.text,
    truncated: patch.truncated,
  };
}

async function inspectBlame(inspection: Inspection): Promise<object> {
  const { folder, signal, revision, path, maxEntries } = inspection;
  if (!path) {
    throw new Error('Inspect Repository requires a repository-relative path for blame.');
  }
  // The porcelain form repeats the commit's details for each line, so the output is far longer
  // than the file. The read is capped by characters here, and the lines are limited in the
  // parsing.
  const { text, truncated } = await readStart(folder, MAX_BLAME_CHARACTERS, signal, [
    'blame',
    '--line-porcelain',
    '--no-textconv',
    ...present(revision),
    '--',
    path,
  ]);
  const lines = parseInspectionBlame(text, maxEntries);
  // A full count may mean that more lines follow, so it is reported as truncated. With a limit of
  // 50, a file of exactly 50 lines says so too.
  return {
    revision: revision || 'HEAD',
    path,
    count: lines.length,
    truncated: truncated || lines.length === maxEntries,
    lines,
  };
}

/** A revision that git can take for nothing else. */
function inspectionRevision(revision: string, label: string): string {
  // A leading dash is refused because git would read it as an option. `HEAD~2` and `main@{1}`
  // pass, while a space or a colon, as in `HEAD:file`, does not. An empty text passes and means
  // that none was named.
  if (!revision || /^(?!-)[\w.~^/@{}+-]+$/.test(revision)) return revision;
  throw new Error(`Inspect Repository has an invalid ${label} "${revision}".`);
}

/**
 * For entries, no number gives 50, 0 gives 1, 12.7 gives 12 and 500 gives 200.
 */
const boundedInteger = (
  value: number | undefined,
  fallback: number,
  min: number,
  max: number,
): number => Math.min(max, Math.max(min, Math.trunc(value ?? fallback)));

/**
 * An empty text has to vanish from the arguments, since git would take it for an empty revision or
 * path.
 */
const present = (text: string): string[] => (text ? [text] : []);
