import { APP_ID } from '#shared/app-id';

import { desktop, type DesktopWindow } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { getAppPaths } from '../core/paths';
import { declareQuitWithoutPrompt, quitCoordinator, registerQuitCoordinator } from '../core/quit';
import type { QuitReason } from '../core/quit-coordinator';
import { terminal } from '../core/terminal';
import { configureNetworkEnvironment } from '../network/network-environment';
import { isProductionRuntime } from '../network/runtime';
import { isFocusDeepLink, parseWorkspacePath } from '../shell-integration/launch-arguments';
import { shellIntegration } from '../shell-integration/shell-integration';
import { installAppMenu } from '../window/application-menu';
import {
  createWindow,
  focusMainWindow,
  mainWindow,
  revealMainWindow,
  showOrCreateWindow,
} from '../window/main-window';
import { createRouteWindow } from '../window/route-window';
import { loadRenderer } from '../window/screens';
import { applySplashTheme, closeSplashWindow, createSplashWindow } from '../window/splash-window';
import { registerStandaloneWindowOpener } from '../window/standalone-window';
import { openWaitingWorkspaces, openWorkspaceWindowFromPath } from '../window/workspace-window';
import { automation } from './automation';
import { createQuitCoordinator } from './quit-wiring';
import { attachToDesktop, bootstrap, startBackgroundServices } from './services';
import { confirmScreensWork } from './smoke-check';

const logger = createLogger('main');

/** What the network set-up asks the system about: the way to the cloud service. */
const CLOUD_ADDRESS = process.env['ORVANE_API_BASE_URL'] || 'https://api.orvane.app';

/** Opens Orvane, or hands this launch to the instance that runs already. */
export async function launch(): Promise<void> {
  const { app } = desktop();
  process.on('unhandledRejection', (reason) =>
    logger.error('Unhandled promise rejection', { reason }),
  );
  process.on('uncaughtException', (error) =>
    logger.error('Uncaught exception in main process', { error }),
  );
  app.setIdentity('Orvane', isProductionRuntime() ? APP_ID : `${APP_ID}.dev`);
  getAppPaths(); // Settles the data folder before anything reads from it.
  registerStandaloneWindowOpener(createRouteWindow);
  registerQuitCoordinator(createQuitCoordinator());
  if (automation.skipsQuitPrompt) declareQuitWithoutPrompt('automation');
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) {
    process.on(signal, () => quitWithoutPrompt('os-session-end'));
  }

  if (!automation.sharesMachine && !(await app.requestSingleInstance())) {
    app.exit(0);
    return;
  }
  followDesktop();
  openRequestedFolder(process.argv.slice(1), process.cwd());
  try {
    await start();
  } catch (error) {
    terminal.error('Fatal initialization error:', error);
    quitWithoutPrompt('startup-failure');
  }
}

/** Opens the data and the main window. */
async function start(): Promise<void> {
  const { app } = desktop();
  // Both take their time, side by side: the browser comes up while the data opens.
  const ready = app.ready();
  attachToDesktop();
  bootstrap();
  const network = configureNetworkEnvironment(CLOUD_ADDRESS).catch((error: unknown) =>
    logger.warn('Network environment setup failed', { error }),
  );
  await ready;
  createSplashWindow();
  void applySplashTheme();
  installAppMenu({ getWindow: mainWindow, loadRenderer });
  const window = createWindow();
  const stop = window.onReadyToShow(async () => {
    stop();
    await network;
    await completeLaunch(window);
  });
}

async function completeLaunch(window: DesktopWindow): Promise<void> {
  const { app } = desktop();
  try {
    if (automation.smoke) {
      await confirmScreensWork(window, automation.smokeReadyFile);
      app.quit();
      return;
    }
    // Before anybody can start new work, so that only interrupted work is taken up again.
    startBackgroundServices();
    logger.info('Orvane started', { startupMs: Math.round(process.uptime() * 1000) });
    revealMainWindow(window);
    closeSplashWindow();
    shellIntegration.register(app.executable);
    openWaitingWorkspaces();
  } catch (error) {
    logger.error('Failed to start background services', { error });
    revealMainWindow(window);
    closeSplashWindow();
  }
}

function followDesktop(): void {
  const { app, globalShortcuts } = desktop();
  app.onSecondInstance(({ args, folder }) => {
    if (isFocusDeepLink(args) || !openRequestedFolder(args, folder)) focusMainWindow();
  });
  app.onOpenAddress((address) => {
    if (isFocusDeepLink([address]) || !openRequestedFolder([address])) focusMainWindow();
  });
  app.onOpenPath((path) => {
    if (path) openWorkspaceWindowFromPath(path);
  });
  app.onActivate(() => {
    if (!quitCoordinator()?.isShuttingDown && desktop().windows.all().length === 0) {
      showOrCreateWindow();
    }
  });
  app.onAllWindowsClosed(() => {
    if (!quitCoordinator()?.isShuttingDown) quitWithoutPrompt('no-window');
  });
  app.onPowerOff(() => declareQuitWithoutPrompt('os-session-end'));
  app.onBeforeQuit((event) => quitCoordinator()?.onBeforeQuit(event));
  app.onWillQuit(() => globalShortcuts?.unregisterAll());
}

/** Opens the folder that a launch names, and tells whether it names one. */
function openRequestedFolder(args: readonly string[], folder?: string): boolean {
  const path = parseWorkspacePath(args, folder);
  if (path !== undefined) openWorkspaceWindowFromPath(path);
  return path !== undefined;
}

function quitWithoutPrompt(reason: QuitReason): void {
  declareQuitWithoutPrompt(reason);
  desktop().app.quit();
}
