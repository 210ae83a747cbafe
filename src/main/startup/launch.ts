import { setTimeout as delay } from 'node:timers/promises';

import { killAllProcessTreesNow } from '#node/processes/process-trees';
import { APP_ID } from '#shared/app-id';

import { desktop, type DesktopWindow } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { CLOUD_ADDRESS } from '../network/cloud-address';
import { configureNetworkEnvironment } from '../network/network-environment';
import { isProductionRuntime } from '../network/runtime';
import { declareQuitWithoutPrompt, quitCoordinator, registerQuitCoordinator } from '../window/quit';
import type { QuitReason } from '../window/quit-coordinator';
import { isFocusDeepLink, parseWorkspacePath } from '../shell-integration/launch-arguments';
import { shellIntegration } from '../shell-integration/shell-integration';
import { getSettings } from '../settings/settings';
import { installAppMenu } from '../window/application-menu';
import { firstPage } from '../window/first-page';
import { rememberLook } from '../window/last-look';
import {
  createWindow,
  focusMainWindow,
  mainWindow,
  revealMainWindow,
  showOrCreateWindow,
} from '../window/main-window';
import { createRouteWindow } from '../window/route-window';
import { loadRenderer } from '../window/screens';
import { applySplashTheme, closeSplashWindow, splashShown } from '../window/splash-window';
import { registerStandaloneWindowOpener } from '../window/standalone-window';
import { openWaitingWorkspaces, openWorkspaceWindowFromPath } from '../window/workspace-window';
import { automation } from './automation';
import { tellOfDamagedDatabase } from './damaged-database';
import { tellOfMissingWorkspaces } from './missing-workspaces';
import { createQuitCoordinator } from './quit-wiring';
import { attachToDesktop, bootstrap, startBackgroundServices } from './services';
import { confirmScreensWork } from './smoke-check';
import { reportStartFailure } from './start-failure';

const logger = createLogger('main');

const NETWORK_PATIENCE_MS = 500;

/** Opens Orvane on a desktop that is ready. */
export async function launch(): Promise<void> {
  const { app } = desktop();
  process.on('unhandledRejection', (reason) =>
    logger.error('Unhandled promise rejection', { reason }),
  );
  process.on('uncaughtException', (error) =>
    logger.error('Uncaught exception in main process', { error }),
  );
  app.setIdentity('Orvane', isProductionRuntime() ? APP_ID : `${APP_ID}.dev`);
  registerStandaloneWindowOpener(createRouteWindow);
  registerQuitCoordinator(createQuitCoordinator());
  if (automation.skipsQuitPrompt) declareQuitWithoutPrompt('automation');
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) {
    process.on(signal, () => quitWithoutPrompt('os-session-end'));
  }

  followDesktop();
  openRequestedFolder(process.argv.slice(1), process.cwd());
  try {
    await start();
  } catch (error) {
    // The message comes in a window of our own, if one can open at all.
    await splashShown().catch(() => {});
    await reportStartFailure(error);
    process.exitCode = 1;
    quitWithoutPrompt('startup-failure');
  }
}

let hasStarted = false;

/** Opens the data and the main window. The services start once the user sees it. */
async function start(): Promise<void> {
  attachToDesktop();
  await desktop().secureStorage.ready();
  // The browser is still coming up, in a process of its own, while the data opens.
  bootstrap();
  const settings = getSettings();
  void applySplashTheme(settings);
  rememberLook(settings);
  // The system is asked for the way to the cloud service.
  const network = configureNetworkEnvironment(CLOUD_ADDRESS).catch((error: unknown) =>
    logger.warn('Network environment setup failed', { error }),
  );
  installAppMenu({ getWindow: mainWindow, loadRenderer });
  const window = createWindow();
  const mainPage = firstPage(window);
  await Promise.all([splashShown(), new Promise<void>(window.onReadyToShow)]);
  revealMainWindow(window);
  await mainPage;
  hasStarted = true;
  closeSplashWindow();
  await completeLaunch(window, network).catch((error: unknown) =>
    logger.error('Failed to start background services', { error }),
  );
}

async function completeLaunch(window: DesktopWindow, network: Promise<unknown>): Promise<void> {
  if (automation.smoke) {
    await confirmScreensWork(window, automation.smokeReadyFile);
    desktop().app.quit();
    return;
  }
  // Interrupted work must be taken up before anybody starts new work: a slow answer about the proxy
  // is not waited for.
  await Promise.race([network, delay(NETWORK_PATIENCE_MS, undefined, { ref: false })]);
  if (quitCoordinator()?.isShuttingDown) return;
  tellOfDamagedDatabase().catch((error: unknown) =>
    logger.warn('Could not tell of a damaged database', { error }),
  );
  tellOfMissingWorkspaces().catch((error: unknown) =>
    logger.warn('Could not tell of missing workspaces', { error }),
  );
  startBackgroundServices();
  logger.info('Orvane started', { startupMs: Math.round(process.uptime() * 1000) });
  // A scripted launch changes nothing of the user's desktop.
  if (!automation.sharesMachine) void shellIntegration.register();
  openWaitingWorkspaces();
}

function followDesktop(): void {
  const { app, globalShortcuts } = desktop();
  app.onSecondInstance(({ args, folder, refuse }) => {
    if (quitCoordinator()?.isShuttingDown) refuse();
    else if (isFocusDeepLink(args) || !openRequestedFolder(args, folder)) focusMainWindow();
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
    if (hasStarted && !quitCoordinator()?.isShuttingDown) quitWithoutPrompt('no-window');
  });
  app.onPowerOff(() => declareQuitWithoutPrompt('os-session-end'));
  app.onBeforeQuit((event) => quitCoordinator()?.onBeforeQuit(event));
  app.onWillQuit(() => {
    globalShortcuts?.unregisterAll();
    // The system may end the application while a shut-down still waits for them.
    killAllProcessTreesNow();
  });
}

/**
 * Opens the folder that a launch names, and tells whether it names one. In development a bare path
 * may be meant for the tools that started the application.
 */
function openRequestedFolder(args: readonly string[], folder?: string): boolean {
  const path = parseWorkspacePath(args, folder, { allowImplicitPath: isProductionRuntime() });
  if (path !== undefined) openWorkspaceWindowFromPath(path);
  return path !== undefined;
}

function quitWithoutPrompt(reason: QuitReason): void {
  declareQuitWithoutPrompt(reason);
  desktop().app.quit();
}
