import { existsSync, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, posix, win32 } from 'node:path';

type Environment = Readonly<Record<string, string | undefined>>;
type Exists = (path: string) => boolean;
/** A folder whose name may be unknown: then there is none. */
type Folder = string | undefined;

/** What is tried after a command's name on Windows. */
const WIN_EXEC_EXTS = ['.cmd', '.exe', '.bat', '.com', ''];

/** The variable that holds the search path: Windows writes it "Path". */
export const pathVariable = (env: Environment): string =>
  'PATH' in env ? 'PATH' : (Object.keys(env).find((name) => /^path$/i.test(name)) ?? 'PATH');

/**
 * The search path with the folders that toolchains are usually installed in. The user's own come
 * first; a program that was not started from a terminal often has few of them.
 */
export function resolveToolchainPath(
  env: Environment = process.env,
  platform: string = process.platform,
  exists: Exists = existsSync,
): string {
  const current = env[pathVariable(env)] ?? '';
  const separator = platform === 'win32' ? ';' : ':';
  const keyOf = (folder: string) => {
    const key = folder.replace(/(?<![\\/])[\\/]+$/, '');
    return platform === 'win32' ? key.toLowerCase() : key;
  };
  const seen = new Set(current.split(separator).filter(Boolean).map(keyOf));
  const candidates = [
    ...staticToolchainDirs(env, platform),
    ...versionManagerDirs(env, platform, exists),
  ];
  const added = candidates.filter((folder) => {
    const key = keyOf(folder);
    if (seen.has(key) || !exists(folder)) return false;
    seen.add(key);
    return true;
  });
  return added.length === 0 ? current : [...(current ? [current] : []), ...added].join(separator);
}

/**
 * The environment of a project's own commands: that of this process with the wider search path, the
 * given variables over it, and the given folders before all others.
 */
export function nativeEnvironment(
  extra: Environment = {},
  folders: readonly string[] = [],
): NodeJS.ProcessEnv {
  const own = { ...process.env };
  const env = { ...own, [pathVariable(own)]: resolveToolchainPath(own), ...extra };
  const variable = pathVariable(env);
  const path = [...folders, env[variable]].filter(Boolean).join(delimiter);
  return { ...env, [variable]: path };
}

/** Widens the search path of this process itself, and so of everything that it starts. */
export function applyToolchainPath(): void {
  process.env[pathVariable(process.env)] = resolveToolchainPath();
}

/** Where a command lies on that path. */
export function findOnPath(
  command: string,
  env: Environment = process.env,
  platform: string = process.platform,
  exists: Exists = existsSync,
): string | undefined {
  const isWindows = platform === 'win32';
  const { join } = isWindows ? win32 : posix;
  return resolveToolchainPath(env, platform, exists)
    .split(isWindows ? ';' : ':')
    .filter(Boolean)
    .flatMap((folder) =>
      (isWindows ? WIN_EXEC_EXTS : ['']).map((end) => join(folder, command + end)),
    )
    .find(exists);
}

const homeOf = (env: Environment): string => env['HOME'] || env['USERPROFILE'] || homedir();

/** The folders in which installers put toolchains, whether they exist or not. */
export function staticToolchainDirs(env: Environment, platform: string): string[] {
  const home = homeOf(env);
  const below = folderBelow(platform);
  const java = below(env['JAVA_HOME'], 'bin');
  if (platform !== 'win32') {
    return present([
      '/usr/local/bin',
      '/usr/bin',
      '/bin',
      '/opt/homebrew/bin',
      '/opt/homebrew/opt/node/bin',
      '/usr/local/opt/node/bin',
      '/snap/bin',
      below(home, '.volta', 'bin'),
      below(home, '.local', 'bin'),
      java,
    ]);
  }
  const programs = env['ProgramFiles'] ?? 'C:\\Program Files';
  const programs32 = env['ProgramFiles(x86)'] ?? 'C:\\Program Files (x86)';
  const local = env['LOCALAPPDATA'] ?? below(home, 'AppData', 'Local');
  return present([
    below(programs, 'nodejs'),
    below(programs32, 'nodejs'),
    below(local, 'Programs', 'nodejs'),
    env['NVM_SYMLINK'],
    below(local, 'Volta', 'bin'),
    below(home, '.volta', 'bin'),
    below(home, 'scoop', 'shims'),
    below(home, 'scoop', 'apps', 'nodejs', 'current'),
    below(env['ProgramData'] ?? 'C:\\ProgramData', 'chocolatey', 'bin'),
    below(programs, 'Git', 'cmd'),
    below(programs32, 'Git', 'cmd'),
    java,
  ]);
}

/** The newest version of Node that each version manager holds. */
export function versionManagerDirs(
  env: Environment,
  platform: string,
  exists: Exists = existsSync,
): string[] {
  const home = homeOf(env);
  const below = folderBelow(platform);
  const managers: [versions: Folder, ...target: string[]][] =
    platform === 'win32'
      ? [
          [below(env['APPDATA'] ?? below(home, 'AppData', 'Roaming'), 'nvm')],
          [env['NVM_HOME']],
          [
            below(env['LOCALAPPDATA'] ?? below(home, 'AppData', 'Local'), 'fnm', 'node-versions'),
            'installation',
          ],
        ]
      : [
          [below(home, '.nvm', 'versions', 'node'), 'bin'],
          [below(home, '.local', 'share', 'fnm', 'node-versions'), 'installation', 'bin'],
          [below(home, '.fnm', 'node-versions'), 'installation', 'bin'],
          [home && below(env['N_PREFIX'] ?? '/usr/local', 'n', 'versions', 'node'), 'bin'],
        ];
  return present(
    managers.map(([versions, ...target]) =>
      namesIn(versions)
        .filter((name) => /\d/.test(name))
        .sort(compareVersionDesc)
        .map((name) => below(versions, name, ...target))
        .find((folder) => folder && exists(folder)),
    ),
  );
}

/** Orders names of versions, the newest first. */
export function compareVersionDesc(a: string, b: string): number {
  const [one = [], other = []] = [a, b].map((name) => (name.match(/\d+/g) ?? []).map(Number));
  for (let index = 0; index < Math.max(one.length, other.length); index++) {
    const difference = (other[index] ?? 0) - (one[index] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

const folderBelow =
  (platform: string) =>
  (folder: Folder, ...names: string[]): Folder =>
    folder && (platform === 'win32' ? win32 : posix).join(folder, ...names);

const present = (folders: readonly Folder[]): string[] =>
  folders.filter((folder): folder is string => Boolean(folder));

function namesIn(folder: Folder): string[] {
  try {
    return folder ? readdirSync(folder) : [];
  } catch {
    return [];
  }
}
