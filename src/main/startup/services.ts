/*
 * Brings the main process up in separate stages and lists how its parts stop again. One stage
 * attaches to the desktop, one opens the database of the active profile and then lets windows ask
 * for things, and one starts maintenance and automation. Functions that undo a start are kept in
 * module variables that begin as no-ops, so the stop list can run after a launch that got only
 * part of the way. Several asynchronous starts are not awaited and turn a rejection into a
 * warning, whereas a synchronous throw leaves the stage and skips the rest of it.
 */
import { join } from 'node:path';

import { endLeftProcesses } from '#node/processes/left-processes';

import { desktop } from '../../desktop/desktop';
import { accountSession } from '../account/account-session';
import { vibeAgenticService } from '../agents/chat/vibe-agentic-service';
import { analyticsService } from '../analytics/analytics-service';
import { assistantService } from '../assistant/assistant-service';
import { followRuns } from '../assistant/run-results';
import { backupService } from '../backup/backup-service';
import { settleRestoredWork } from '../backup/settle-restored-work';
import { refreshDemoAnalytics } from '../bootstrap/demo-analytics/demo-analytics';
import { seedDefaults } from '../bootstrap/seed-defaults';
import { accountIdentity } from '../core/account';
import { createLogger, initLogger } from '../core/logger';
import { ensureAppDirectories, getAppPaths } from '../core/paths';
import { createPrivateFile } from '../core/private-files';
import { profileService } from '../core/profiles';
import { dashboardAlertMonitor } from '../dashboards/alerts/dashboard-alert-monitor';
import { stopComputing } from '../dashboards/queries/query-thread';
import { databaseSourceService } from '../data-sources/database-source-service';
import { closeAllSessions } from '../data-sources/session-pool';
import { initDatabase } from '../database/client';
import { startReleasingSpace, stopReleasingSpace } from '../database/release-space';
import { emailPoller } from '../email/email-poller';
import { auditExporterService } from '../governance/audit-exporter-service';
import { managedOAuthService } from '../integrations/managed-oauth-service';
import { provideConnectorSources } from '../integrations/tools/connector-tool-service';
import { disposeIpcHandlers } from '../ipc/handle';
import { appInfo } from '../ipc/app-info';
import { registerIpcHandlers } from '../ipc/routes';
import { knowledgeIndexService } from '../knowledge/knowledge-index-service';
import { marketplaceService } from '../marketplace/marketplace-service';
import { orvaneMcpServer } from '../mcp-server/orvane-mcp-server';
import { mcpManager } from '../mcp/mcp-manager';
import { organizationContextService } from '../organization/organization-context-service';
import { projectSpecService } from '../projects/project-spec-service';
import { specCheckpointService } from '../projects/checkpoints/spec-checkpoint-service';
import { stopClassification } from '../providers/classification/classification-queue';
import { registerQuitHandlers } from '../quit/quit-commands';
import { remoteApprovalBridge } from '../remote-approvals/remote-approval-bridge';
import { schedulerService } from '../scheduler/scheduler-service';
import { registerCanvasPreviewProtocol } from '../security/canvas-preview';
import { applySecurityPolicies } from '../security/page-rules';
import { registerWorkspaceFileProtocol } from '../workspaces/files/workspace-files';
import { getSettings } from '../settings/settings';
import { watchGlobalSkills } from '../skills/skills-watcher';
import { supportWatch } from '../support/support-watch';
import { removeCaptures } from '../support/ticket-attachments';
import { autoSyncService } from '../sync/auto-sync-service';
import { UpdateService } from '../updates/update-service';
import { publicAccess } from '../webhook/publishing/public-access';
import { webhookRelayClient } from '../webhook/relay/relay-client';
import { publicTunnel } from '../webhook/tunnel/public-tunnel';
import { webhookServer } from '../webhook/webhook-server';
import { webhookService } from '../webhook/webhook-service';
import { openTrustedExternalUrl } from '../window/external-address';
import { focusMainWindow, mainWindow, showOrCreateWindow } from '../window/main-window';
import { disposeMenuBarPresence, installMenuBarPresence } from '../window/menu-bar';
import { rememberLook } from '../window/last-look';
import { registerWindowHandlers } from '../window/window-commands';
import { allowWorkspaceWindows } from '../window/workspace-window';
import { provideDatabases } from '../workflows/drafting/surroundings';
import { workerFleetService } from '../worker-fleet/worker-fleet-service';
import { workerPool } from '../workers/worker-pool';
import { provideStepHandlers } from '../engine/step-handlers';
import { taskQueue } from '../engine/task-queue';
import { getStepHandler } from '../steps/handlers';
import { runService } from '../workspaces/run/run-service';
import { tsIntelService } from '../workspaces/language/ts-intel-service';
import { terminalService } from '../workspaces/terminal/terminal-service';
import { workspaceCleanupService } from '../workspaces/workspace-cleanup-service';
import { workspaceWatcher } from '../workspaces/workspace-watcher';
import { CONNECTOR_SOURCES } from './connector-sources';
import { startLogForwarding, stopLogForwarding } from './log-forwarding';
import { followNativeTheme, unfollowNativeTheme } from './native-theme';
import { applyPendingRestore } from './pending-restore';
import { switchProfile } from './profile-switch';
import { startSummaryTick, stopSummaryTick } from './summary-tick';

// Everything that Orvane starts and stops, in order: read it from top to bottom.

const logger = createLogger('main');

/**
 * Stays undefined until bootstrap has nearly finished, which is why maintenance and the stop step
 * reach it with optional calls.
 */
let updateService: UpdateService | undefined;
/**
 * These no-ops are replaced when the matching part starts. The stop steps call them through arrow
 * functions, so they get the value of that moment and not the no-op that was there when the list
 * was built.
 */
let stopServingWorkspaceFiles = () => {};
let stopSkillsWatcher = () => {};
let stopFollowingRuns = () => {};
let keepLook = () => {};

/** What the desktop and every page rely on, the splash too. */
export function attachToDesktop(): void {
  installMenuBarPresence(showOrCreateWindow);
  applySecurityPolicies();
  desktop().pages.onExternalLink(openTrustedExternalUrl);
  stopServingWorkspaceFiles = registerWorkspaceFileProtocol();
  registerCanvasPreviewProtocol();
  // On a desktop without globalShortcuts the optional chain skips the registration and its catch
  // together. Where it exists, a refused shortcut costs only a warning.
  desktop()
    .globalShortcuts?.register('CommandOrControl+Shift+Space', focusMainWindow)
    .catch(warn('The global shortcut could not be registered'));
  followNativeTheme();
}

/** Opens the data and begins to answer the windows. A failure ends the launch. */
export function bootstrap(): void {
  ensureAppDirectories();
  initLogger();
  // Not awaited, so the launch goes on while old processes are being ended. The warning is written
  // only for a count above 0, and a failure here does not stop the start.
  endLeftProcesses(join(getAppPaths().data, 'running-processes'))
    .then(
      (count) => count > 0 && logger.warn('Ended what an earlier start left running', { count }),
    )
    .catch(warn('Could not end what an earlier start left running'));
  // Comes before the identity listener further down is registered, so restoring the session
  // happens ahead of any reaction to a change of account.
  accountSession.restore();
  const profile = profileService.active();
  const filePath = profileService.databaseFile(profile);
  // Works with the path of the database file, so it has to come before initDatabase opens that
  // file.
  applyPendingRestore(filePath, profileService.backupsDir());
  // The file is created here first, so that the database client opens one that already exists as a
  // private file instead of creating its own.
  createPrivateFile(filePath);
  initDatabase({ filePath });
  // Needs the opened database, and runs before anything below can start or request new work on the
  // restored data.
  settleRestoredWork();
  logger.info('Opened workspace data', { profile: profile.isGuest ? 'guest' : 'account' });
  accountSession.beforeSignOut(() => webhookRelayClient.disconnect());
  // Runs on later sign-ins and sign-outs. The order matters: the profile is compared first, and
  // the answer decides at the end whether synchronising may start.
  accountIdentity.whenChanged(() => {
    if (!accountIdentity.current()) supportWatch.reset();
    // True means that the windows have been told and the application has been asked to quit. That
    // request does not end this callback, so the lines below still run, and the answer has to be
    // kept for the check on synchronising. Signing in from the guest profile, for example, gives
    // true, and autoSyncService.start is left out.
    const restarts = switchProfile();
    organizationContextService.reset();
    void organizationContextService.refresh();
    // The open data is still that of before when Orvane restarts.
    if (!restarts) autoSyncService.start();
  });
  // These three calls hand implementations to modules that do not import them themselves. They
  // come before the IPC handlers, so a request from a window cannot arrive while they are still
  // absent.
  provideStepHandlers(getStepHandler);
  provideConnectorSources(CONNECTOR_SOURCES);
  provideDatabases(databaseSourceService);
  // Replaces the no-op only now that the data is open, so a shutdown after an earlier failure does
  // not ask for settings. They are read when the step runs, so it keeps the look as it is at the
  // end and not as it was at launch.
  keepLook = () => rememberLook(getSettings());
  seedDefaults();
  // The first start of this launch; the identity listener above calls it again after a change that
  // needs no restart.
  autoSyncService.start();
  desktop().windows.onFocus(() => autoSyncService.lookAgain());
  // Registered only after the database is open and the defaults are in place. Moved further up, a
  // window could be answered from data that is not ready.
  registerIpcHandlers();
  registerWindowHandlers();
  registerQuitHandlers();
  allowWorkspaceWindows();
  updateService = new UpdateService({ mainWindow, currentVersion: appInfo().version });
  startLogForwarding();
}

/** A failure leaves the steps after it out of this launch. */
export function startBackgroundServices(): void {
  // Goes first and may throw, in which case nothing below it runs in this call. A later call tries
  // it again, as its flag is then still false.
  startMaintenance();
  startReleasingSpace();
  // Needs no flag here: the tick keeps a single timer, and a repeated call leaves that one
  // running.
  startSummaryTick();
  startAutomation();
}

/**
 * Set at the end of startMaintenance, so it says that every step got through. After a throw it is
 * still false and the next call repeats the steps from the top, including those that had worked.
 */
let updateServicesStarted = false;

function startMaintenance(): void {
  if (updateServicesStarted) return;
  void updateService?.checkForUpdates();
  updateService?.startAutoChecks();
  marketplaceService.startUpdateChecks();
  workspaceCleanupService.start();
  specCheckpointService
    .releaseUnused()
    .catch(warn('Could not release unreferenced checkpoint objects'));
  updateServicesStarted = true;
}

/**
 * Set before the work and not after it, the opposite of the flag for maintenance.
 */
let backgroundAutomationStarted = false;

function startAutomation(): void {
  if (backgroundAutomationStarted) return;
  // From here on a throw is final for this process. If taskQueue.recover fails, the next call
  // returns at the check above, so interrupted work is never taken up twice, but the services
  // below it stay off until the next launch.
  backgroundAutomationStarted = true;
  auditExporterService.start();
  analyticsService.start();
  // Comes before the recoveries, so that runs which are taken up again are already being followed.
  stopFollowingRuns = followRuns();
  taskQueue.recover();
  schedulerService.recover();
  projectSpecService.recover();
  knowledgeIndexService.recover();
  stopSkillsWatcher = watchGlobalSkills();
  backupService.start();
  // The catch covers a rejected promise only, and the services below start without waiting for it.
  refreshDemoAnalytics().catch(warn('The sample data could not be renewed'));
  dashboardAlertMonitor.start();
  remoteApprovalBridge.start();
  orvaneMcpServer.start().catch(warn('Orvane MCP server did not start'));
  organizationContextService.start();
  void webhookServer.start();
  webhookRelayClient.setIncomingHandler(webhookService.handleRelayIncoming);
  publicAccess.onBoot().catch(warn('Webhook tunnel autostart failed'));
  emailPoller.start();
  supportWatch.start();
  // One after another, and one that hangs must not keep the window from the user.
  mcpManager.connectEnabled().catch(warn('MCP connect failed'));
}

/**
 * Takes the message first and gives back a handler for catch. As a const it exists only once the
 * module has been evaluated, which is enough because the functions above use it when they are
 * called, not while the module loads.
 */
const warn = (message: string) => (error: unknown) => logger.warn(message, { error });

/** Each stops on its own, whatever became of those before it. A promise is waited for at the end. */
export const STOP_STEPS: readonly (readonly [label: string, stop: () => void | Promise<void>])[] = [
  ['look of the next start', () => keepLook()],
  ['task queue', () => taskQueue.stop()],
  ['chat coding', () => vibeAgenticService.stop()],
  ['assistant', assistantService.stop],
  ['results of runs in chats', () => stopFollowingRuns()],
  ['free space of the database', stopReleasingSpace],
  ['metrics', stopSummaryTick],
  ['log event batching', stopLogForwarding],
  ['native theme listener', unfollowNativeTheme],
  ['workspace protocol', () => stopServingWorkspaceFiles()],
  ['ipc handlers', disposeIpcHandlers],
  ['auto sync', () => autoSyncService.stop()],
  ['organization context', () => organizationContextService.stop()],
  ['audit export', () => auditExporterService.stop()],
  ['usage', () => analyticsService.stop()],
  ['support watch', () => supportWatch.stop()],
  ['support captures', removeCaptures],
  ['updates', () => updateService?.stopAutoChecks()],
  ['marketplace', () => marketplaceService.stopUpdateChecks()],
  ['menu bar', disposeMenuBarPresence],
  ['scheduler', () => schedulerService.stop()],
  ['backup', () => backupService.stop()],
  ['tunnel', () => void publicTunnel.stop()],
  ['webhook server', () => webhookServer.stop()],
  ['webhook relay', () => webhookRelayClient.stop()],
  ['email poller', () => emailPoller.stop()],
  ['mcp', () => mcpManager.disconnectAll()],
  ['workspace cleanup', () => workspaceCleanupService.stop()],
  ['runs', () => runService.disposeAll()],
  ['mcp-server', () => orvaneMcpServer.stop()],
  ['terminals', () => terminalService.disposeAll()],
  ['model classification', stopClassification],
  ['project builds', () => projectSpecService.stop()],
  ['worker pool', () => workerPool.disposeAll()],
  ['worker fleet', () => workerFleetService.shutdown()],
  ['workspace watcher', () => workspaceWatcher.stopAll()],
  ['skills watcher', () => stopSkillsWatcher()],
  ['typescript language services', () => tsIntelService.shutdown()],
  ['dashboard alerts', () => dashboardAlertMonitor.stop()],
  ['database sessions', closeAllSessions],
  ['dashboard queries', stopComputing],
  ['managed oauth', () => managedOAuthService.shutdown()],
  ['global shortcuts', () => desktop().globalShortcuts?.unregisterAll()],
];
