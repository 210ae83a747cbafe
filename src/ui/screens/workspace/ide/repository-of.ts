import type { GitRepository } from '#shared/records/git';

/**
 * The innermost repository that holds the path, and the path inside it. What no nested repository
 * holds belongs to that of the workspace folder itself, whose path is empty.
 */
export function repositoryOf(
  path: string,
  repositories: readonly Pick<GitRepository, 'path'>[],
): { readonly repoPath: string; readonly relativePath: string } {
  const holders = repositories
    .map((repository) => repository.path)
    .filter((folder) => folder && (path === folder || path.startsWith(`${folder}/`)));
  const repoPath = holders.reduce(
    (inner, folder) => (folder.length > inner.length ? folder : inner),
    '',
  );
  return { repoPath, relativePath: repoPath ? path.slice(repoPath.length + 1) : path };
}
