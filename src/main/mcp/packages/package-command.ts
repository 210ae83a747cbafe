const NPX_RUNNERS = ['npx', 'npx.cmd', 'pnpm', 'pnpm.cmd', 'bunx', 'bunx.cmd'];

/** A command with one of these does more than run a package. */
const SHELL_CHARACTERS = /[;&|`$<>(){}]/;

/** An optional scope, a name and an optional version range. */
const PACKAGE_SPEC =
  /^(?:@[a-z0-9\-*~][a-z0-9\-*._~]*\/)?[a-z0-9\-~][a-z0-9\-._~]*(?:@[A-Za-z0-9\-._^~><=|*\s]+)?$/;

/** The npm package that a command runs through a runner such as npx, with its version range. */
export function packageSpecFromCommand(command: string): string | undefined {
  if (SHELL_CHARACTERS.test(command)) return undefined;
  const text = command.trim();
  const quoted = /^"([^"]*)"/.exec(text);
  const rest = quoted ? text.slice(quoted[0].length) : text;
  const words = [...(quoted ? [quoted[1] ?? ''] : []), ...rest.split(/\s+/)].filter(Boolean);
  const [program = '', ...others] = words;
  const runner = program.toLowerCase().split(/[\\/]/).at(-1) ?? '';
  if (!NPX_RUNNERS.includes(runner)) return undefined;
  const spec = others.find((word) => !word.startsWith('-') && word !== 'dlx');
  return spec !== undefined && PACKAGE_SPEC.test(spec) ? spec : undefined;
}

/** Without the version range. */
export function nameOf(spec: string): string {
  const versionAt = spec.lastIndexOf('@');
  return versionAt > 0 ? spec.slice(0, versionAt) : spec;
}

type CommandLine = readonly [program: string, ...args: string[]];

const npmExecutable = process.platform === 'win32' ? 'npm.cmd' : 'npm';

export const globalFolderCommand: CommandLine = [npmExecutable, 'root', '--global'];
export const registryCommand: CommandLine = [npmExecutable, 'config', 'get', 'registry'];

export const packageCommandFor = (action: 'install' | 'uninstall', spec: string): CommandLine =>
  action === 'install'
    ? [npmExecutable, 'install', '--global', '--no-fund', '--no-audit', spec]
    : [npmExecutable, 'uninstall', '--global', nameOf(spec)];

/** Windows starts ".cmd" files through its command interpreter only. */
export const spawnTarget = (
  commandLine: CommandLine,
  platform: string = process.platform,
): CommandLine =>
  platform === 'win32'
    ? [process.env['COMSPEC'] || 'cmd.exe', '/d', '/s', '/c', ...commandLine]
    : commandLine;
