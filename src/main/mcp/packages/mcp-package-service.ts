/*
 * Installs and removes the npm packages behind local server commands, and tells whether one is
 * installed. A command is first reduced to a package spec; without one, the status says that it is
 * not manageable, while a run throws. All npm calls go through `runNpm`, which reports a failed
 * exit as a result. The global folder is remembered between calls.
 */
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';

import { boundedCapture } from '#node/processes/bounded-capture';
import { startProcess } from '#node/processes/start-process';
import type { McpPackageRunResult, McpPackageStatus } from '#shared/records/mcp-server';

import { createLogger } from '../../core/logger';
import { policyService } from '../../policy/policy-service';
import { mcpChildEnv } from '../connection/command-line';
import {
  globalFolderCommand,
  nameOf,
  packageCommandFor,
  packageSpecFromCommand,
  registryCommand,
  spawnTarget,
} from './package-command';

const log = createLogger('mcp-package');

const INSTALL_TIMEOUT_MS = 180_000;
const MAX_OUTPUT_CHARS = 4000;
const MAX_LOGGED_CHARS = 500;

type Action = McpPackageRunResult['action'];

/** Keeps the packages of local servers on this machine, so that their starts download nothing. */
export const mcpPackageService = {
  async status(command: string): Promise<McpPackageStatus> {
    const spec = packageSpecFromCommand(command);
    if (!spec) {
      return { manageable: false, packageName: null, installed: false, installCommand: null };
    }
    const packageName = nameOf(spec);
    return {
      manageable: true,
      packageName,
      installed: await isInstalledGlobally(packageName),
      installCommand: packageCommandFor('install', spec).join(' '),
    };
  },

  install: (command: string): Promise<McpPackageRunResult> => run('install', command),
  uninstall: (command: string): Promise<McpPackageRunResult> => run('uninstall', command),
};

/** A run of npm that fails is an answer too. */
async function run(action: Action, command: string): Promise<McpPackageRunResult> {
  const spec = packageSpecFromCommand(command);
  if (!spec) {
    throw new Error(
      'This server does not run an npm package, so there is nothing for Orvane to install. Run its command however you normally would.',
    );
  }
  const commandLine = packageCommandFor(action, spec);
  const shown = commandLine.join(' ');
  // Only an install asks for the registry and passes the policy, and it does so before npm fetches
  // the package. An uninstall goes straight to its command.
  if (action === 'install') {
    // The policy judges the registry that npm is set up to ask.
    const { ok, output } = await runNpm(registryCommand);
    // Takes the first line that starts with a web address, so notices that npm prints before it do
    // no harm. With no such line, the empty text parses to null and the run ends as failed.
    const host = URL.parse(/^https?:\S+/m.exec(output)?.[0] ?? '')?.hostname;
    if (!ok || !host) {
      return { ok: false, action, packageName: nameOf(spec), command: shown, output };
    }
    policyService.assert({ action: 'network.request', context: { host, method: 'GET' } });
  }
  log.info(`Running ${shown}`, { action, spec });
  const { ok, output } = await runNpm(commandLine);
  if (!ok) {
    log.warn(`${action} failed for ${spec}`, { output: output.slice(0, MAX_LOGGED_CHARS) });
  }
  return { ok, action, packageName: nameOf(spec), command: shown, output };
}

async function runNpm(
  commandLine: readonly [string, ...string[]],
): Promise<{ readonly ok: boolean; readonly output: string }> {
  const { outcome } = startProcess(spawnTarget(commandLine), {
    cwd: homedir(),
    env: mcpChildEnv(),
    label: 'mcp package install',
    timeoutMs: INSTALL_TIMEOUT_MS,
    capture: boundedCapture(MAX_OUTPUT_CHARS, 0),
  });
  const { output, exitCode, error, stopped } = await outcome;
  const text = error ? `${error.message}\n${output}` : output;
  // A run that was stopped counts as failed whatever its exit code. The text is cut again because
  // the error message in front can push it past the limit.
  return { ok: exitCode === 0 && !stopped, output: text.slice(0, MAX_OUTPUT_CHARS).trim() };
}

let globalFolder: Promise<string | undefined> | undefined;

/** Where npm keeps global packages. Without an answer, npm may be installed by the next question. */
function globalRoot(): Promise<string | undefined> {
  // The promise itself is kept, so questions asked at the same time share one npm run.
  globalFolder ??= runNpm(globalFolderCommand).then(({ ok, output }) => {
    // Behind it, npm may tell of its own next version.
    const lines = ok ? output.split('\n').map((line) => line.trim()) : [];
    const folder = lines.findLast((line) => isAbsolute(line));
    // Forgets the failed answer, so that the next question runs npm again.
    if (!folder) globalFolder = undefined;
    return folder;
  });
  return globalFolder;
}

async function isInstalledGlobally(packageName: string): Promise<boolean> {
  const root = await globalRoot();
  return Boolean(root) && existsSync(join(root ?? '', ...packageName.split('/'), 'package.json'));
}
