/*
 * Binds a quit coordinator to this process by handing it callbacks for asking the user, hiding
 * windows, stopping services and ending the process. The callbacks look up settings, unsaved edits
 * and windows when they are called, so the coordinator can be created early and still decides on
 * the state at the moment of quitting.
 */
import { killAllProcessTreesNow } from '#node/processes/process-trees';
import { buildQuitPrompt } from '#shared/quit-prompt';

import { desktop } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { currentQuitActivity } from '../quit/quit-activity';
import { QuitCoordinator } from '../window/quit-coordinator';
import { askInMainWindow, showNativeQuitPrompt, withdrawFromMainWindow } from '../quit/quit-prompt';
import { unsavedEdits } from '../quit/unsaved-edits';
import { isQuitConfirmationEnabled, setQuitConfirmationEnabled } from '../settings/settings';
import { automation } from './automation';
import { shutdown, SHUTDOWN_DEADLINE_MS } from './shutdown';

/** The coordinator with everything that a quit acts on in this process. */
export const createQuitCoordinator = (): QuitCoordinator =>
  new QuitCoordinator({
    // Unsaved edits lead to the question even when the user has turned the confirmation off;
    // automation that skips the prompt overrules both.
    shouldConfirm: () =>
      !automation.skipsQuitPrompt && (unsavedEdits.what() !== '' || isQuitConfirmationEnabled()),
    buildPrompt: (id) => buildQuitPrompt(id, currentQuitActivity(), unsavedEdits.what()),
    sendPromptToRenderer: askInMainWindow,
    dismissRendererPrompt: withdrawFromMainWindow,
    showNativePrompt: showNativeQuitPrompt,
    rememberDontAsk: () => setQuitConfirmationEnabled(false),
    hideWindows: () =>
      desktop()
        .windows.all()
        .forEach((window) => window.hide()),
    runGracefulShutdown: () => shutdown('graceful'),
    // The promise can be dropped because immediate mode awaits nothing: every stop function has
    // been called by the time this returns.
    runImmediateShutdown: () => void shutdown('immediate'),
    killChildProcesses: killAllProcessTreesNow,
    // A start that failed ends in order too, but not as a success.
    exit: (code) => desktop().app.exit(Number(process.exitCode ?? code)),
    hardKill: () => process.kill(process.pid, 'SIGKILL'),
    log: createLogger('main'),
    shutdownDeadlineMs: SHUTDOWN_DEADLINE_MS,
  });
