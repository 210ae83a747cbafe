import { existsSync } from 'node:fs';
import { posix, win32 } from 'node:path';

/** What the choice of a shell depends on. */
export interface ShellSystem {
  readonly platform: NodeJS.Platform;
  readonly env: NodeJS.ProcessEnv;
  isThere(file: string): boolean;
}

const thisSystem: ShellSystem = {
  platform: process.platform,
  env: process.env,
  isThere: existsSync,
};

/** The user's shell, or else one that the system should have. */
export function defaultShell(system = thisSystem): string {
  const { env, platform } = system;
  const own = env['ORVANE_TERMINAL_SHELL'];
  const candidates =
    platform === 'win32'
      ? [own, env['COMSPEC'], 'powershell.exe', 'cmd.exe']
      : [own, env['SHELL'], '/bin/zsh', '/bin/bash'];
  const named = candidates.filter((name): name is string => Boolean(name));
  return named.find((name) => commandExists(name, system)) ?? named.at(-1) ?? '';
}

/** How a shell is to be started; without a terminal it has to be told that somebody types. */
export function shellArguments(
  shell: string,
  pty: boolean,
  platform: NodeJS.Platform = process.platform,
): string[] {
  if (platform !== 'win32') return pty ? [] : ['-i'];
  if (!/powershell(?:\.exe)?$/i.test(shell)) return [];
  return pty ? ['-NoLogo'] : ['-NoLogo', '-NoExit'];
}

/** Whether a name stands for a program: a path by itself, any other name along the search path. */
export function commandExists(name: string, { platform, env, isThere } = thisSystem): boolean {
  const path = platform === 'win32' ? win32 : posix;
  if (path.isAbsolute(name)) return isThere(name);
  const folders = (env['PATH'] ?? env['Path'] ?? '').split(path.delimiter).filter(Boolean);
  const endings =
    platform === 'win32' && !path.extname(name)
      ? (env['PATHEXT'] || '.COM;.EXE;.BAT;.CMD').split(';')
      : [''];
  return folders.some((folder) =>
    endings.some((ending) => isThere(path.join(folder, name + ending))),
  );
}
