import type { QuitAnswer, QuitPromptRequest } from '#shared/quit-prompt';

import type { Refusable } from '../../desktop/desktop';
import type { Logger } from '../core/logger';

/** Why a quit needs no confirmation. */
export type QuitReason =
  'automation' | 'os-session-end' | 'update-install' | 'no-window' | 'startup-failure' | 'relaunch';

/** With these the system's own quit goes on untouched; with any other the coordinator takes over. */
export const NATIVE_QUIT_REASONS: ReadonlySet<QuitReason> = new Set([
  'update-install',
  'os-session-end',
]);

/** Everything that the coordinator acts on. Any member may throw: it is logged, and the quit goes on. */
export interface QuitCoordinatorDeps {
  shouldConfirm(): boolean;
  buildPrompt(id: string): QuitPromptRequest;
  /** Answers whether a screen received the question. */
  sendPromptToRenderer(request: QuitPromptRequest): boolean;
  dismissRendererPrompt(id: string): void;
  showNativePrompt(request: QuitPromptRequest): Promise<QuitAnswer>;
  /** Turns the confirmation off for later quits. */
  rememberDontAsk(): void;
  hideWindows(): void;
  runGracefulShutdown(): Promise<void>;
  runImmediateShutdown(): void;
  killChildProcesses(): void;
  /** Ends the application without asking windows or listeners again. */
  exit(code: number): void;
  /** Ends the process outright. */
  hardKill(): void;
  readonly log?: Pick<Logger, 'info' | 'warn'>;
  /** How long the screen has to say that it shows the question. */
  readonly rendererAckTimeoutMs?: number;
  /** How long a graceful shut-down may take before the exit is forced. */
  readonly shutdownDeadlineMs?: number;
  readonly hardKillAfterMs?: number;
  readonly newId?: () => string;
  readonly setTimer?: (run: () => void, ms: number) => NodeJS.Timeout;
  readonly clearTimer?: (timer: NodeJS.Timeout) => void;
}

interface OpenPrompt {
  readonly request: QuitPromptRequest;
  acknowledged: boolean;
  nativeShown: boolean;
  ackTimer?: NodeJS.Timeout;
}

/** Every way out of the application ends here, and is either confirmed by the user or needs no asking. */
export class QuitCoordinator {
  #phase: 'idle' | 'prompting' | 'shutting-down' = 'idle';
  #bypass: QuitReason | undefined;
  #pending: OpenPrompt | undefined;
  #sequence = 0;
  #finished = false;
  readonly #deps: QuitCoordinatorDeps;
  readonly #setTimer: NonNullable<QuitCoordinatorDeps['setTimer']>;
  readonly #clearTimer: NonNullable<QuitCoordinatorDeps['clearTimer']>;

  constructor(deps: QuitCoordinatorDeps) {
    this.#deps = deps;
    this.#setTimer = deps.setTimer ?? ((run, ms) => setTimeout(run, ms));
    this.#clearTimer = deps.clearTimer ?? clearTimeout;
  }

  get state() {
    return this.#phase;
  }

  get bypassReason(): QuitReason | undefined {
    return this.#bypass;
  }

  get isShuttingDown(): boolean {
    return this.#phase === 'shutting-down';
  }

  /** From now on no quit asks. The first reason holds for good, and an open question is withdrawn. */
  allowQuitWithoutPrompt(reason: QuitReason): void {
    this.#bypass ??= reason;
    this.#deps.log?.info('Quit will not ask for confirmation', { reason: this.#bypass });
    const open = this.#closePrompt();
    if (!open) return;
    this.#phase = 'idle';
    this.#dismiss(open);
  }

  /** The main window is asked to close: that is a quit. */
  onMainWindowClose(event: Refusable): void {
    if (this.isShuttingDown || this.#isNative) return;
    event.refuse();
    this.requestQuit('window-close');
  }

  /** The stage that every quit of the system passes. */
  onBeforeQuit(event: Refusable): void {
    if (this.#isNative) {
      if (this.isShuttingDown) return;
      this.#phase = 'shutting-down';
      this.#closePrompt();
      this.#step('immediate shutdown', () => this.#deps.runImmediateShutdown());
      return;
    }
    event.refuse();
    this.requestQuit('quit-command');
  }

  /** Asks the user where that is called for, and shuts down. Asking for it again does no harm. */
  requestQuit(source = 'request'): void {
    if (this.isShuttingDown) return;
    if (this.#pending) {
      this.#deps.log?.info('Quit requested again while the confirmation is open', { source });
      if (!this.#pending.nativeShown) this.#sendToScreen(this.#pending);
      return;
    }
    if (!this.#mustAsk()) {
      void this.#shutDown(source);
      return;
    }
    this.#phase = 'prompting';
    const request = this.#newRequest();
    this.#pending = { request, acknowledged: false, nativeShown: false };
    this.#deps.log?.info('Asking to confirm quit', { source, id: request.id });
    this.#sendToScreen(this.#pending);
  }

  /** The screen shows the question. */
  acknowledge(id: string): void {
    if (this.#pending?.request.id === id) this.#pending.acknowledged = true;
  }

  /** The user decided on the screen. */
  answer(id: string, answer: QuitAnswer): void {
    if (this.#pending?.request.id === id) this.#resolve(this.#pending, answer, 'renderer');
  }

  get #isNative(): boolean {
    return this.#bypass !== undefined && NATIVE_QUIT_REASONS.has(this.#bypass);
  }

  #mustAsk(): boolean {
    if (this.#bypass) return false;
    try {
      return this.#deps.shouldConfirm();
    } catch {
      return true;
    }
  }

  #newRequest(): QuitPromptRequest {
    const sequence = ++this.#sequence;
    const id = this.#deps.newId?.() ?? `quit-${Date.now().toString(36)}-${sequence}`;
    try {
      return this.#deps.buildPrompt(id);
    } catch (error) {
      this.#deps.log?.warn('Could not describe running work for the quit prompt', { error });
      return {
        id,
        title: 'Quit Orvane?',
        message: 'Orvane will close.',
        activity: [],
        confirmText: 'Quit',
        cancelText: 'Cancel',
      };
    }
  }

  #sendToScreen(prompt: OpenPrompt): void {
    let delivered = false;
    try {
      delivered = this.#deps.sendPromptToRenderer(prompt.request);
    } catch (error) {
      this.#deps.log?.warn('Could not show the quit confirmation in the app', { error });
    }
    if (!delivered) {
      void this.#askNatively(prompt, 'no renderer');
      return;
    }
    prompt.acknowledged = false;
    this.#stopWaiting(prompt);
    prompt.ackTimer = this.#setTimer(() => {
      if (!prompt.acknowledged) void this.#askNatively(prompt, 'renderer did not respond');
    }, this.#deps.rendererAckTimeoutMs ?? 1500);
  }

  /** The screen's question stays open beside the system's: the first answer counts. */
  async #askNatively(prompt: OpenPrompt, reason: string): Promise<void> {
    if (this.#pending !== prompt || prompt.nativeShown) return;
    prompt.nativeShown = true;
    this.#deps.log?.warn('Asking to confirm quit with the system dialog', { reason });
    try {
      const answer = await this.#deps.showNativePrompt(prompt.request);
      this.#resolve(prompt, answer, 'native');
    } catch (error) {
      this.#deps.log?.warn('The system quit dialog failed; quitting', { error });
      this.#resolve(prompt, { quit: true, dontAskAgain: false }, 'native-failed');
    }
  }

  #resolve(
    prompt: OpenPrompt,
    answer: QuitAnswer,
    via: 'renderer' | 'native' | 'native-failed',
  ): void {
    if (this.#pending !== prompt) return;
    this.#closePrompt();
    if (via !== 'renderer') this.#dismiss(prompt);
    if (!answer.quit) {
      this.#phase = 'idle';
      this.#deps.log?.info('Quit cancelled by the user', { via });
      return;
    }
    if (answer.dontAskAgain) this.#step('remember choice', () => this.#deps.rememberDontAsk());
    void this.#shutDown(`confirmed:${via}`);
  }

  async #shutDown(source: string): Promise<void> {
    this.#phase = 'shutting-down';
    this.#closePrompt();
    this.#deps.log?.info('Shutting down', { source, bypass: this.#bypass });
    this.#step('hide windows', () => this.#deps.hideWindows());
    const deadlineMs = this.#deps.shutdownDeadlineMs ?? 4000;
    const deadline = this.#setTimer(() => {
      this.#deps.log?.warn('Graceful shutdown did not finish in time; forcing exit', {
        deadlineMs,
      });
      this.#finish();
    }, deadlineMs);
    try {
      await this.#deps.runGracefulShutdown();
    } catch (error) {
      this.#deps.log?.warn('Graceful shutdown failed; exiting anyway', { error });
    }
    this.#clearTimer(deadline);
    this.#finish();
  }

  #finish(): void {
    if (this.#finished) return;
    this.#finished = true;
    this.#step('kill child processes', () => this.#deps.killChildProcesses());
    this.#step('exit', () => this.#deps.exit(0));
    this.#setTimer(
      () => this.#step('hard kill', () => this.#deps.hardKill()),
      this.#deps.hardKillAfterMs ?? 2000,
    );
  }

  #closePrompt(): OpenPrompt | undefined {
    const open = this.#pending;
    if (open) this.#stopWaiting(open);
    this.#pending = undefined;
    return open;
  }

  #stopWaiting(prompt: OpenPrompt): void {
    if (prompt.ackTimer) this.#clearTimer(prompt.ackTimer);
  }

  #dismiss(prompt: OpenPrompt): void {
    this.#step('dismiss prompt', () => this.#deps.dismissRendererPrompt(prompt.request.id));
  }

  #step(step: string, run: () => void): void {
    try {
      run();
    } catch (error) {
      this.#deps.log?.warn('Quit step failed', { step, error });
    }
  }
}
