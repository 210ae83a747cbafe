import { existsSync, mkdirSync, rmSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

import type { SimpleGit } from 'simple-git';

import { replaceFile } from '#node/files/replace-file';
import { createGit } from '#node/git/git-client';
import { currentBranch, headCommit, succeeds } from '#node/git/repository';
import { messageOf } from '#shared/errors';
import { withoutLogin } from '#shared/git/remote-address';
import type {
  ConfigurationReviewGitEvidence,
  Reviewer,
  ReviewTarget,
} from '#shared/records/configuration-review';
import type { PromotionArtifact } from '#shared/workflow/promotion/release';

import { resolveWithin } from '../security/path-guard';
import { getSettings } from '../settings/settings';

/** What a review covers, as it is committed. It names credentials and never holds one. */
export interface ConfigurationReviewArtifact {
  readonly schemaVersion: 1;
  readonly reviewId: string;
  readonly workflow: { readonly id: string; readonly name: string; readonly version: string };
  readonly target: ReviewTarget;
  readonly fingerprint: string;
  readonly artifacts: readonly PromotionArtifact[];
  readonly secretReferences: readonly string[];
  readonly submittedBy: Reviewer;
  readonly submittedAt: string;
}

let lastCommit: Promise<unknown> = Promise.resolve();

/**
 * Commits the artifact, and nothing else, to the repository that holds the folder. When that fails,
 * the repository is as it was. There is one at a time: the same artifact, committed twice at once,
 * would be taken away again by the one that fails.
 */
export function commitReviewArtifact(
  ...commit: Parameters<typeof commitArtifact>
): Promise<ConfigurationReviewGitEvidence> {
  const evidence = lastCommit.then(() => commitArtifact(...commit));
  lastCommit = evidence.catch(() => undefined);
  return evidence;
}

async function commitArtifact(
  folder: string,
  artifact: ConfigurationReviewArtifact,
  title: string,
): Promise<ConfigurationReviewGitEvidence> {
  const repositoryRoot = await findRepository(resolve(folder));
  const git = repositoryGit(repositoryRoot);
  if (await git.raw('status', '--porcelain', '--untracked-files=normal')) {
    throw new Error(
      'The review repository must be clean before Orvane creates a scoped review commit. Commit or stash existing changes first.',
    );
  }
  const safeId = artifact.workflow.id.replace(/[^A-Za-z0-9._-]/g, '-').slice(0, 100);
  const artifactPath = `.orvane/reviews/${safeId}/${fileName(artifact)}`;
  const file = resolveArtifact(repositoryRoot, artifactPath);
  if (existsSync(file)) {
    throw new Error('This exact review artifact already exists in the selected repository.');
  }
  // Whatever can fail comes before the commit: afterwards it is there to stay.
  const branch = (await currentBranch(git)) || 'HEAD';
  const remoteUrl = await readRemote(git);

  mkdirSync(dirname(file), { recursive: true });
  await replaceFile(file, `${JSON.stringify(artifact, null, 2)}\n`);
  try {
    await git.raw('add', '--', artifactPath);
    await git.raw('commit', '-m', `review(${safeId}): ${title}`, '--', artifactPath);
  } catch (error) {
    await succeeds(git.raw('reset', '--', artifactPath));
    rmSync(file, { force: true });
    throw new Error(`Could not create the scoped Git review commit: ${messageOf(error)}`, {
      cause: error,
    });
  }
  const commitSha = await headCommit(git);
  return { repositoryRoot, branch, commitSha, artifactPath, remoteUrl, cleanBeforeCommit: true };
}

/** One release has a review for each target. */
const fileName = ({ fingerprint, target }: ConfigurationReviewArtifact): string =>
  target === 'production' ? `${fingerprint}-production.json` : `${fingerprint}.json`;

async function findRepository(folder: string): Promise<string> {
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) {
    throw new Error('The configuration review repository does not exist.');
  }
  const git = createGit(folder);
  try {
    return resolve((await git.raw('rev-parse', '--show-toplevel')).replace(/\r?\n$/, ''));
  } catch (error) {
    // Without git, this says so.
    await git.raw('--version');
    throw new Error('The selected folder is not a Git repository.', { cause: error });
  }
}

/** Paths are names there, never patterns. */
function repositoryGit(root: string): SimpleGit {
  const { authorName, authorEmail } = getSettings().git;
  return createGit(root, undefined, undefined, {
    env: { GIT_LITERAL_PATHSPECS: '1' },
    settings: [
      ['user.name', authorName],
      ['user.email', authorEmail],
    ],
  });
}

function resolveArtifact(root: string, path: string): string {
  try {
    return resolveWithin(root, join(root, path));
  } catch (error) {
    throw new Error('Resolved review artifact escaped the repository root.', { cause: error });
  }
}

/** The address of "origin", else of the first remote, without user name and password. */
async function readRemote(git: SimpleGit): Promise<string | null> {
  const remotes = await git.getRemotes(true);
  const remote = remotes.find(({ name }) => name === 'origin') ?? remotes[0];
  const address = remote?.refs.fetch;
  // An address that is no URL can hold a login all the same.
  return address ? withoutLogin(address).replace(/(?<=:\/\/)[^/]*@/, '') : null;
}
