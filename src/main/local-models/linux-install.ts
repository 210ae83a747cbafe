import { INSTALLER_SPECS } from './runtime-platforms';

export const LINUX_MANUAL_INSTALL_COMMAND = `curl -fsSL ${INSTALLER_SPECS.linux.url} | sh`;

export type LinuxElevationPlan =
  | {
      readonly mode: 'root' | 'pkexec' | 'sudo-nopasswd';
      readonly command: string;
      readonly args: readonly string[];
    }
  | { readonly mode: 'unavailable'; readonly reason: string };

export interface ElevationInputs {
  readonly isRoot: boolean;
  readonly hasPkexec: boolean;
  /** Whether `sudo` asks for no password. */
  readonly hasFreeSudo: boolean;
  /** Without one, `pkexec` has nowhere to ask. */
  readonly hasGraphicalSession: boolean;
  readonly script: string;
}

/** How the install script gets the rights of an administrator. */
export function planLinuxElevation(inputs: ElevationInputs): LinuxElevationPlan {
  const { isRoot, hasPkexec, hasFreeSudo, hasGraphicalSession, script } = inputs;
  const shell = '/bin/sh';
  if (isRoot) return { mode: 'root', command: shell, args: [script] };
  if (hasPkexec && hasGraphicalSession) {
    return { mode: 'pkexec', command: 'pkexec', args: [shell, script] };
  }
  if (hasFreeSudo) return { mode: 'sudo-nopasswd', command: 'sudo', args: ['-n', shell, script] };
  return {
    mode: 'unavailable',
    reason: `Installing Ollama on Linux needs administrator rights, and this session offers no way to ask for them. Run this in a terminal instead, then press "Check again":\n\n  ${LINUX_MANUAL_INSTALL_COMMAND}`,
  };
}

const SHELL_SCRIPT = /^\s*#!\s*\/(?:usr\/)?bin\/(?:env\s+)?(?:ba)?sh/;
const SHORTEST_SCRIPT = 1000;

/** Tells the publisher's script from an error page, or from the beginning of a script. */
export function looksLikeOfficialInstallScript(contents: string): boolean {
  return (
    SHELL_SCRIPT.test(contents) &&
    contents.length >= SHORTEST_SCRIPT &&
    /ollama/i.test(contents) &&
    /install|bin/i.test(contents)
  );
}
