/*
 * Registers the application with Windows for the current user, and takes it out again. The
 * registry rows are plain data, built from a start command by `registryValues`, and
 * `writeRegistry` hands them one by one to reg.exe. Removal and lookup go by the keys in
 * `REGISTRY`, so a row under a new key needs an entry there to be cleared. The PATH takes another
 * way, through a PowerShell script that changes the value in place.
 */
import { join } from 'node:path';

import { runSystemTool } from './run-system-tool';
import type { StartCommand } from './start-command';

/**
 * The branch of the current user, which can be written without the rights of an administrator.
 */
const CLASSES = 'HKCU\\Software\\Classes';
export const REGISTRY = {
  folderVerb: `${CLASSES}\\Directory\\shell\\orvane`,
  backgroundVerb: `${CLASSES}\\Directory\\Background\\shell\\orvane`,
  scheme: `${CLASSES}\\orvane`,
} as const;

/**
 * A full path, so that no program of the same name is picked from the PATH. An empty variable
 * falls through to the next choice, too.
 */
const systemTool = (...names: string[]): string => {
  const { SYSTEMROOT, SystemRoot } = process.env;
  return join(SYSTEMROOT || SystemRoot || 'C:\\Windows', 'System32', ...names);
};
const reg = (...args: string[]): Promise<string> => runSystemTool(systemTool('reg.exe'), args);

/** What the registry holds for Orvane. A value without a name is the default one of its key. */
export function registryValues({
  folder,
  node,
}: StartCommand): [key: string, name: string, data: string][] {
  // Without a shell in between, nothing in a link can be taken for a command.
  const start = `"${node}" "${join(folder, 'scripts', 'start.mjs')}"`;
  // Three rows for each verb: the default value and `MUIVerb` carry the label in the menu, and the
  // subkey `command` holds what is run.
  const verb = (key: string, target: string): [string, string, string][] => [
    [key, '', 'Open with Orvane'],
    [key, 'MUIVerb', 'Open with Orvane'],
    [`${key}\\command`, '', `${start} "${target}"`],
  ];
  // Explorer puts the chosen folder in for `%1`. A click on the background chooses nothing, so
  // there `%V` gives the open folder. For a scheme, the mere presence of `URL Protocol` counts,
  // which is why its data is empty.
  return [
    ...verb(REGISTRY.folderVerb, '%1'),
    ...verb(REGISTRY.backgroundVerb, '%V'),
    [REGISTRY.scheme, '', 'URL:Orvane Protocol'],
    [REGISTRY.scheme, 'URL Protocol', ''],
    [`${REGISTRY.scheme}\\shell\\open\\command`, '', `${start} "%1"`],
  ];
}

export async function writeRegistry(command: StartCommand): Promise<void> {
  for (const [key, name, data] of registryValues(command)) {
    // `/ve` addresses the default value, which has no name. `/f` overwrites without a question, so
    // writing twice works and nothing waits for an answer.
    await reg('add', key, ...(name ? ['/v', name] : ['/ve']), '/t', 'REG_SZ', '/d', data, '/f');
  }
}

export async function clearRegistry(): Promise<void> {
  // Deleting a key takes its subkeys along. A key that is missing makes the call fail, which must
  // not keep the others from being removed.
  for (const key of Object.values(REGISTRY)) await reg('delete', key, '/f').catch(() => {});
}

/**
 * Any failure of the query counts as a missing key, not only its absence.
 */
export const hasRegistryKey = (key: string): Promise<boolean> =>
  reg('query', key).then(
    () => true,
    () => false,
  );

/** Adds a folder to the user's PATH, or removes it. Variables inside the other entries stay as they are. */
export async function setOnUserPath(folder: string, isWanted: boolean): Promise<void> {
  // The folder comes in through the environment, so a quote in its name cannot end a string of the
  // script. `-notcontains` and `-ne` ignore case, as Windows does with paths. The raw value is
  // read and written back as `ExpandString`, or an entry such as `%USERPROFILE%\bin` would be
  // frozen to its present meaning. Empty entries are dropped on the way.
  const script = `
    $ErrorActionPreference = 'Stop'
    $key = [Microsoft.Win32.Registry]::CurrentUser.OpenSubKey('Environment', $true)
    $before = [string]$key.GetValue('Path', '', 'DoNotExpandEnvironmentNames')
    $folder = $env:ORVANE_LAUNCHER_FOLDER
    $entries = @($before.Split(';') | Where-Object { $_.Trim() })
    ${
      isWanted
        ? 'if ($entries -notcontains $folder) { $entries += $folder }'
        : '$entries = @($entries | Where-Object { $_ -ne $folder })'
    }
    $after = $entries -join ';'
    if ($after -ne $before) {
      $key.SetValue('Path', $after, 'ExpandString')
      # Tells the programs that run of the change.
      [Environment]::SetEnvironmentVariable('ORVANE_LAUNCHER_FOLDER', $null, 'User')
    }`;
  await runSystemTool(
    systemTool('WindowsPowerShell', 'v1.0', 'powershell.exe'),
    ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', script],
    { ORVANE_LAUNCHER_FOLDER: folder },
  );
}
