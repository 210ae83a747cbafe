import type { GitFileStatus, GitHistory } from '#shared/records/git';

/** The status of every changed file, in a form that knows no special names. */
export const STATUS = [
  'status',
  '--porcelain',
  '-z',
  '--untracked-files=all',
  '--ignore-submodules=dirty',
];

export function readStatus(output: string): GitFileStatus[] {
  const entries = output.split('\0').values();
  const files: GitFileStatus[] = [];
  for (const entry of entries) {
    const [indexCode = '', workingDirCode = ''] = entry;
    if (!indexCode) continue;
    const codes = indexCode + workingDirCode;
    // The old name of a file follows as an entry of its own.
    if (/[RC]/.test(codes)) entries.next();
    files.push({ path: entry.slice(3), status: statusOf(codes), workingDirCode, indexCode });
  }
  return files;
}

/** Both sides have changed the file, or one has deleted it, and nobody has said yet what counts. */
const UNMERGED = /U|^(AA|DD)$/;

function statusOf(codes: string): GitFileStatus['status'] {
  if (UNMERGED.test(codes)) return 'conflicted';
  if (codes.includes('?')) return 'untracked';
  if (codes.includes('A')) return 'added';
  return codes.includes('D') ? 'deleted' : 'modified';
}

export const HISTORY = ['-z', '--no-show-signature', '--format=%H%n%aI%n%an%n%B'];

export const readHistory = (output: string): GitHistory['commits'] =>
  output
    .split('\0')
    .filter(Boolean)
    .map((entry) => {
      const [hash = '', date = '', author_name = '', ...message] = entry.split('\n');
      return { hash, date, message: message.join('\n').trim(), author_name };
    });
