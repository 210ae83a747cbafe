import { existsSync } from 'node:fs';
import { isAbsolute } from 'node:path';

import { getSettings } from '../settings/settings';

/**
 * The folders of the runtimes that the user has named or that Orvane has installed. Every command of
 * a project finds them before those of the machine.
 */
export function installedToolchains(): string[] {
  const { toolchainNodePath, toolchainPythonPath, toolchainJavaPath } = getSettings();
  return [toolchainNodePath, toolchainPythonPath, toolchainJavaPath].flatMap((folder) =>
    folder && isAbsolute(folder) && existsSync(folder) ? folder : [],
  );
}
