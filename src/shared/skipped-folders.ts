/** Folders that tools fill, wherever they lie. */
export const ALWAYS_SKIPPED = ['node_modules', '.git', '.next', '.angular', '.cache'] as const;

/** Names that tools choose as well as people who write code. */
export const SOMETIMES_SKIPPED = ['dist', 'build', 'out', 'vendor', 'target', 'coverage'] as const;

/** Folders of a workspace that may hold what tools made or fetched. */
export const SKIPPED_FOLDERS = [...ALWAYS_SKIPPED, ...SOMETIMES_SKIPPED] as const;

/** The same as rules of git: what lies in "src" is code. */
export const IGNORED_FOLDERS = [
  ...SKIPPED_FOLDERS.map((name) => `${name}/`),
  ...SOMETIMES_SKIPPED.map((name) => `!**/src/**/${name}/`),
];

const always: ReadonlySet<string> = new Set(ALWAYS_SKIPPED);
const sometimes: ReadonlySet<string> = new Set(SOMETIMES_SKIPPED);

const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

/** Whether a folder of the workspace certainly holds what tools made or fetched. */
export const isAlwaysSkipped = (path: string): boolean =>
  always.has(nameOf(path)) || path === 'vendor';

/** Whether only the folder's repository can tell, if there is one. */
export const mayBeSkipped = (path: string): boolean => sometimes.has(nameOf(path));

/** Whether tools fill the folder, as far as its path tells: what lies in "src" is code. */
export const looksLikeToolFolder = (path: string): boolean =>
  isAlwaysSkipped(path) || (mayBeSkipped(path) && !/(?:^|\/)src\//.test(path));

/** Of the folders that a system hides, this one holds files that people write. */
export const SHOWN_FOLDER = '.github';
/** Systems and git write these files, and nobody else. */
export const SYSTEM_FILES: readonly string[] = ['.DS_Store', '.git'];

/** Whether listings and searches pass a folder over because of its name. */
export const isHiddenFolder = (name: string): boolean =>
  name.startsWith('.') && name !== SHOWN_FOLDER;

export const isSystemFile = (name: string): boolean => SYSTEM_FILES.includes(name);
