import { getAppPaths } from './paths';

/** What people can do about a disk, by the codes of the system and of the database. */
const PROBLEMS: readonly (readonly [codes: RegExp, problem: string, advice: string])[] = [
  [
    /^(ENOSPC|EDQUOT|SQLITE_FULL)$/,
    'The disk is full',
    'Free some space there, then try again. What was saved before is kept.',
  ],
  [
    /^(EROFS|SQLITE_READONLY)/,
    'The disk can only be read',
    'Make it writable, or free it from errors, then try again.',
  ],
  [
    /^(EACCES|EPERM|SQLITE_PERM|SQLITE_CANTOPEN)$/,
    'Orvane may not use this place',
    'Give your user the right to read and write there, then try again.',
  ],
  [
    /^SQLITE_(BUSY|LOCKED)$/,
    "Another program is using Orvane's database",
    'Close that program or wait until it is done, then try again.',
  ],
  [/^(EIO|SQLITE_IOERR)/, 'The disk does not work as it should', 'Check it, then try again.'],
];

/** A sentence for the user when a disk is the cause of the failure: what is wrong, where, and what helps. */
export function describeDiskProblem(error: unknown): string | undefined {
  const { code, path, dest } = Object(error);
  const found = PROBLEMS.find(([codes]) => codes.test(String(code)));
  if (!found) return undefined;
  const [, problem, advice] = found;
  const place =
    dest ?? path ?? (String(code).startsWith('SQLITE') ? getAppPaths().data : undefined);
  return `${problem}${place === undefined ? '' : `: ${place}`}. ${advice}`;
}
