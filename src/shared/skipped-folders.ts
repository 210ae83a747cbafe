/**
 * Folders of a workspace that hold what tools made or fetched. Listings, searches and watchers pass
 * them over, whatever the letter case.
 */
export const SKIPPED_FOLDERS = [
  'node_modules',
  '.git',
  'dist',
  'build',
  '.next',
  'out',
  'vendor',
  'target',
  '.angular',
  'coverage',
  '.cache',
] as const;

/** Nor do listings and searches show what a system hides, but for files that users edit often. */
export function isHiddenEntry(name: string): boolean {
  return name.startsWith('.') && name !== '.env' && name !== '.gitignore';
}
