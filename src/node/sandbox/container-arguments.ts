import { join, resolve } from 'node:path';

import type { SandboxInfo } from '#shared/worker-calls/build';

export interface ContainerCommand {
  /** The folder that the container works in, and can write to. */
  readonly workspaceDir: string;
  /**
   * A private folder outside the workspace. It holds the home folder of the container, so that each
   * command finds what the ones before it have installed.
   */
  readonly storageDir: string;
  readonly command: string;
  readonly env?: Readonly<Record<string, string>>;
  readonly sandbox: SandboxInfo;
  /** In the notation of the engine. */
  readonly resources?: { readonly memory?: string | null; readonly cpus?: string | null };
}

export const CONTAINER_HOME = '/tmp/orvane-home';
const CONTAINER_CACHE = '/tmp/orvane-cache';

/** Where tools keep their things: all in the two folders that outlive a container. */
const TOOL_FOLDERS = {
  HOME: CONTAINER_HOME,
  npm_config_cache: `${CONTAINER_CACHE}/npm`,
  PIP_CACHE_DIR: `${CONTAINER_CACHE}/pip`,
  PYTHONPYCACHEPREFIX: `${CONTAINER_CACHE}/python`,
  GOMODCACHE: `${CONTAINER_CACHE}/go/pkg/mod`,
  CARGO_HOME: `${CONTAINER_CACHE}/cargo`,
  GRADLE_USER_HOME: `${CONTAINER_CACHE}/gradle`,
  MAVEN_ARGS: `-Dmaven.repo.local=${CONTAINER_CACHE}/maven`,
  GEM_HOME: `${CONTAINER_HOME}/.local`,
  GOBIN: `${CONTAINER_HOME}/.local/bin`,
  CARGO_INSTALL_ROOT: `${CONTAINER_HOME}/.local`,
  npm_config_prefix: `${CONTAINER_HOME}/.local`,
};

/**
 * A variable travels to the container in the environment of the engine's client, where no list of
 * processes shows it. The name in front keeps it from changing what the client itself does.
 */
const CARRIER = 'ORVANE_ENV_';

const carried = (env: ContainerCommand['env'] = {}): [name: string, value: string][] =>
  Object.entries(env).filter(([name]) => /^[A-Za-z_]\w*$/.test(name));

/** What the engine's client needs in its environment for these arguments. */
export const containerEnvironment = ({ env }: ContainerCommand): Record<string, string> =>
  Object.fromEntries(carried(env).map(([name, value]) => [CARRIER + name, value]));

/** The arguments with which an engine runs one command in a new container of this name. */
export function buildContainerArgs(
  { workspaceDir, storageDir, command, env, sandbox, resources }: ContainerCommand,
  name: string,
  user = hostUser(),
): string[] {
  const { mode, engine, image } = sandbox;
  if (mode !== 'container' || !image) throw new Error('Container sandbox is not resolved.');
  const variables = carried(env).map(([variable]) => variable);
  const option = (flag: string, value: string | null | undefined) =>
    value?.trim() ? [flag, value] : [];
  const mounts = [[resolve(workspaceDir), '/workspace'], ...containerFolders(storageDir)];
  const line = [...variables.map(restore), PREPARE, command].join(' && ');
  return [
    ['run', '--rm', '--init', '--name', name],
    ['--workdir', '/workspace', '--network', 'bridge'],
    mounts.flatMap(([folder, path]) => ['-v', `${folder}:${path}`]),
    Object.entries(TOOL_FOLDERS).flatMap(([variable, path]) => ['-e', `${variable}=${path}`]),
    variables.flatMap((variable) => ['-e', CARRIER + variable]),
    option('--memory', resources?.memory),
    option('--cpus', resources?.cpus),
    user ? ['--user', user] : [],
    // Without it the workspace would belong to somebody else in a Podman that is the user's own.
    engine === 'podman' && user && !user.startsWith('0:') ? ['--userns=keep-id'] : [],
    [image, 'sh', '-c', line],
  ].flat();
}

const restore = (variable: string): string => `export ${variable}="$${CARRIER}${variable}"`;

/** The folders of this machine that a container sees, beside the workspace, and where. */
export const containerFolders = (storageDir: string): [folder: string, path: string][] => [
  [join(resolve(storageDir), 'home'), CONTAINER_HOME],
  [join(resolve(storageDir), 'cache'), CONTAINER_CACHE],
];

/**
 * Makes the folder for programs, with the package managers that Node brings, and a virtual
 * environment where pip would otherwise install into the container, which is gone after the command.
 * The image of Maven sets a variable that the wrapper scripts of projects stumble over.
 */
const PREPARE = [
  'mkdir -p "$HOME/.local/bin"',
  'export PATH="$HOME/.local/bin:$PATH"',
  '(corepack enable --install-directory "$HOME/.local/bin" >/dev/null 2>&1 || true)',
  'if command -v pip >/dev/null 2>&1; then [ -e "$HOME/python/bin/pip" ] || python3 -m venv --system-site-packages "$HOME/python"; export PATH="$HOME/python/bin:$PATH"; fi',
  'unset MAVEN_CONFIG',
].join(' && ');

/** Files that a container writes into the workspace shall belong to the user. */
function hostUser(): string | undefined {
  const [user, group] = [process.getuid?.(), process.getgid?.()];
  return user === undefined || group === undefined ? undefined : `${user}:${group}`;
}
