/*
 * Makes Orvane reachable from outside the application, through a launcher script in the home
 * folder and whatever menus and links the platform offers. One Integration is picked when the
 * module loads, and shellIntegration wraps it with the checks, the logging and the catching of
 * errors. The launcher is common to all platforms, so its presence alone answers whether the
 * command is there.
 */
import { existsSync } from 'node:fs';
import { chmod, mkdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import type { ShellIntegrationStatus } from '#shared/records/shell-integration';

import { desktop } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { isProductionRuntime } from '../network/runtime';
import {
  hasDesktopEntry,
  opensLinks,
  removeDesktopEntry,
  writeDesktopEntry,
} from './linux-integration';
import { type StartCommand, unixLauncher, windowsLauncher } from './start-command';
import { isVolatileTempPath } from './temporary-place';
import {
  clearRegistry,
  hasRegistryKey,
  REGISTRY,
  setOnUserPath,
  writeRegistry,
} from './windows-integration';

const logger = createLogger('shell-integration');

/**
 * What a platform has to provide. Its methods may throw, since shellIntegration catches failures
 * of register and unregister. The cli part is left out of status because getStatus adds it from
 * the launcher file.
 */
interface Integration {
  register(command: StartCommand): Promise<void>;
  unregister(): Promise<void>;
  status(): Promise<Omit<ShellIntegrationStatus, 'cli'>>;
}

/**
 * Worked out at each call, because the home folder comes from the desktop installed at that time.
 */
const launcherFile = (): string => {
  const name = process.platform === 'win32' ? 'orvane.cmd' : 'orvane';
  return join(desktop().app.folders.home, '.orvane/bin', name);
};

async function writeLauncher(text: string): Promise<void> {
  const file = launcherFile();
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, text, { mode: 0o755 });
  // Unlike a mode given when a file is created, chmod is not narrowed by the umask. Its failure
  // does not stop the registration.
  await chmod(file, 0o755).catch(() => {});
}

/**
 * With force a missing file is no error, so removal can be repeated.
 */
const removeLauncher = (): Promise<void> => rm(launcherFile(), { force: true });

/** Elsewhere there is the launcher alone: macOS gives links and menus to signed bundles only. */
const launcherOnly: Integration = {
  register: (command) => writeLauncher(unixLauncher(command)),
  unregister: removeLauncher,
  status: async () => ({ contextMenu: false, protocol: false }),
};

const integrations: Partial<Record<NodeJS.Platform, Integration>> = {
  linux: {
    async register(command) {
      // The launcher comes first, because the desktop entry starts it by its path.
      await writeLauncher(unixLauncher(command));
      const icon = join(command.folder, 'src/ui/assets/orvane.svg');
      await writeDesktopEntry(launcherFile(), icon);
    },
    async unregister() {
      await removeLauncher();
      await removeDesktopEntry();
    },
    status: async () => ({ contextMenu: hasDesktopEntry(), protocol: await opensLinks() }),
  },
  win32: {
    async register(command) {
      await writeRegistry(command);
      // The launcher's own folder is passed along so that paths in the script can be written
      // relative to it.
      await writeLauncher(windowsLauncher(command, dirname(launcherFile())));
      // Comes last, when writeLauncher has already created the folder that the path will name.
      await setOnUserPath(dirname(launcherFile()), true);
    },
    async unregister() {
      await clearRegistry();
      await removeLauncher();
      // A path that cannot be changed does not make the removal fail, as registry and launcher are
      // gone by then.
      await setOnUserPath(dirname(launcherFile()), false).catch(() => {});
    },
    status: async () => ({
      contextMenu: await hasRegistryKey(REGISTRY.folderVerb),
      protocol: await hasRegistryKey(REGISTRY.scheme),
    }),
  },
};

/**
 * Platforms without an entry above, macOS among them, get the launcher alone.
 */
const integration = integrations[process.platform] ?? launcherOnly;

/**
 * Lets the user open folders and links with Orvane from outside: in the menus of the desktop, and
 * with the command `orvane`. It concerns this user alone. A failure is logged, and nothing else.
 */
export const shellIntegration = {
  /** Every launch writes it anew, so that it follows an application that was moved. */
  async register(): Promise<void> {
    const { folder } = desktop().app;
    if (!isProductionRuntime()) {
      logger.info('Shell integration skipped in dev mode');
    } else if (isVolatileTempPath(folder)) {
      // Launcher and menus would outlive such a folder and point to nothing, so whatever was
      // registered before is left as it is.
      logger.warn('Shell integration skipped because executable path is temporary', { folder });
    } else {
      try {
        // The launcher gets the executable that runs this process, along with the current
        // application folder.
        await integration.register({ folder, node: process.execPath });
        logger.info('Shell integration registered', { folder });
      } catch (error) {
        // Not thrown on, so a caller that awaits register can continue without the integration.
        logger.warn('Shell integration registration failed (non-fatal)', { error });
      }
    }
  },
  async unregister(): Promise<void> {
    try {
      await integration.unregister();
      logger.info('Shell integration unregistered');
    } catch (error) {
      logger.warn('Shell integration unregistration failed', { error });
    }
  },
  // Asks the system each time and keeps no record of an earlier registration. Errors from status
  // are not caught here.
  getStatus: async (): Promise<ShellIntegrationStatus> => ({
    ...(await integration.status()),
    cli: existsSync(launcherFile()),
  }),
};
