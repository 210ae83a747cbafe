import { existsSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { delimiter, join } from 'node:path';

import { resolveToolchainPath } from '#node/toolchains/toolchain-path';
import type { ProvisionedToolchain } from '#shared/channels/project-toolchain';
import { messageOf } from '#shared/errors';

import { createLogger } from '../core/logger';
import { getAppPaths } from '../core/paths';
import { getSettings, updateSettings } from '../settings/settings';
import { installedToolchains } from './installed-toolchains';
import { findJdkArchive, findNodeArchive } from './runtime-archives';
import { installVerifiedArchive, type VerifiedArchive } from './verified-archive';

export const DEFAULT_NODE_VERSION = 'v22.11.0';
export const DEFAULT_JDK_FEATURE_VERSION = '21';

type RuntimeName = ProvisionedToolchain['tool'];
export type EnsureOutcome = 'present' | 'provisioned' | 'needs_consent' | 'failed';

const logger = createLogger('toolchain');
const { platform } = process;

/** A runtime that Orvane can bring itself. */
interface Runtime {
  readonly title: string;
  readonly version: string;
  /** Below the folder of all toolchains. */
  readonly folder: string;
  /** Where its programs lie in the unpacked archive. */
  readonly programs: string;
  readonly setting: 'toolchainNodePath' | 'toolchainJavaPath';
  /** The words that a command line needing it begins with. */
  readonly commands: readonly string[];
  readonly findArchive: (version: string) => Promise<VerifiedArchive>;
}

const RUNTIMES: Readonly<Record<RuntimeName, Runtime>> = {
  node: {
    title: 'Node',
    version: DEFAULT_NODE_VERSION,
    folder: 'node',
    programs: platform === 'win32' ? '' : 'bin',
    setting: 'toolchainNodePath',
    commands: ['npm', 'npx', 'pnpm', 'yarn', 'bun', 'node'],
    findArchive: findNodeArchive,
  },
  java: {
    title: 'JDK',
    version: DEFAULT_JDK_FEATURE_VERSION,
    folder: 'jdk',
    programs: platform === 'darwin' ? 'Contents/Home/bin' : 'bin',
    setting: 'toolchainJavaPath',
    commands: [
      'mvn',
      'mvnw',
      'mvnw.cmd',
      './mvnw',
      'gradle',
      'gradlew',
      'gradlew.bat',
      './gradlew',
    ],
    findArchive: findJdkArchive,
  },
};

/** Brings Node.js and a JDK to machines without them, into folders of Orvane's own. */
export const toolchainProvisioningService = {
  /** What the machine itself has. */
  status: () => ({ nodeAvailable: isOnPath('node'), javaAvailable: isOnPath('java') }),

  /** Installs a runtime because the user asked for it; `remember` allows it for all later builds. */
  async provisionForUser(tool: RuntimeName, remember = true): Promise<ProvisionedToolchain> {
    const provisioned = await provision(tool);
    if (remember) updateSettings({ toolchainAutoProvision: 'always' });
    return provisioned;
  },

  /**
   * Sees to the runtime that a command line needs, as far as the user has allowed that once. It never
   * fails: the command then says itself what it misses.
   */
  async ensureRuntimeFor(command: string): Promise<void> {
    const tool = runtimeForCommand(command);
    if (tool) await ensure(tool);
  },

  ensureNode: () => ensure('node'),
  ensureJava: () => ensure('java'),
};

export function runtimeForCommand(command: string): RuntimeName | undefined {
  const [word = ''] = command.trim().toLowerCase().split(/\s+/);
  if (RUNTIMES.node.commands.includes(word)) return 'node';
  return RUNTIMES.java.commands.includes(word) ? 'java' : undefined;
}

async function ensure(tool: RuntimeName): Promise<EnsureOutcome> {
  if (isOnPath(tool)) return 'present';
  if (getSettings().toolchainAutoProvision !== 'always') return 'needs_consent';
  // The user may have named a runtime that is not on the path.
  if (holdsProgram(installedToolchains(), tool)) return 'provisioned';
  try {
    await provision(tool);
    return 'provisioned';
  } catch (error) {
    const message = `Could not provision a ${RUNTIMES[tool].title} toolchain`;
    logger.warn(message, { error: messageOf(error) });
    return 'failed';
  }
}

const isOnPath = (tool: RuntimeName): boolean =>
  holdsProgram(resolveToolchainPath().split(delimiter).filter(Boolean), tool);

const holdsProgram = (folders: readonly string[], tool: RuntimeName): boolean =>
  folders.some((folder) => existsSync(join(folder, platform === 'win32' ? `${tool}.exe` : tool)));

const underWay = new Map<RuntimeName, Promise<ProvisionedToolchain>>();

/** Whoever asks while a runtime is being installed waits for the same one. */
function provision(tool: RuntimeName): Promise<ProvisionedToolchain> {
  const current = underWay.get(tool) ?? install(tool).finally(() => underWay.delete(tool));
  underWay.set(tool, current);
  return current;
}

async function install(tool: RuntimeName): Promise<ProvisionedToolchain> {
  const { title, version, folder, programs, setting, findArchive } = RUNTIMES[tool];
  const toolchains = join(getAppPaths().root, 'toolchains');
  const installRoot = join(toolchains, folder, version);
  const binDirectory = join(installRoot, programs);
  if (!holdsProgram([binDirectory], tool)) {
    const archive = await findArchive(version);
    // Beside the others, so that the finished folder only has to be renamed.
    const staging = join(toolchains, `${folder}-staging`);
    try {
      await rm(staging, { recursive: true, force: true });
      await mkdir(staging, { recursive: true });
      await installVerifiedArchive(archive, staging, installRoot);
    } finally {
      await rm(staging, { recursive: true, force: true });
    }
    logger.info(`Provisioned a ${title} toolchain`, { version, installRoot });
    updateSettings({ [setting]: binDirectory });
  } else if (!getSettings()[setting]) {
    // Another profile has installed it.
    updateSettings({ [setting]: binDirectory });
  }
  return { tool, version, binDirectory };
}
