/*
 * Installs the Ollama runtime over IPC and keeps the state of that installation in signals for
 * panels to read. Two paths write the state: start() sets the first values and handles the outcome
 * of its own call, while progress events arrive through follow(), even when another panel began
 * the work. Once the runtime is ready, either path has LocalRuntime check its health.
 */
import { DestroyRef, Injectable, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { OllamaRuntimeProgress } from '#shared/records/local-model';

import { failureText } from '../../../services/failure-text';
import { IpcClient, IpcError } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { LocalRuntime } from './local-runtime';

/**
 * A status in this list ends the installation for follow(). Any other status sets running to true,
 * and start() then returns without doing anything.
 */
const FINAL: readonly OllamaRuntimeProgress['status'][] = ['ready', 'error', 'cancelled'];

/** Brings a runtime to this machine. Its progress counts for every panel, whoever has begun it. */
@Injectable()
export class RuntimeInstall {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly runtime = inject(LocalRuntime);
  private cancelled = false;

  readonly running = signal(false);
  readonly status = signal('');
  readonly percent = signal<number | null>(null);
  /** Why the last installation failed. It may name what to do by hand, so it stays. */
  readonly failure = signal('');

  constructor() {
    const stop = this.ipc.on(IPC_EVENTS.ollamaRuntimeProgress, (progress) => this.follow(progress));
    inject(DestroyRef).onDestroy(stop);
  }

  async start(): Promise<void> {
    if (this.running()) return;
    this.cancelled = false;
    this.failure.set('');
    this.running.set(true);
    this.status.set('Preparing Ollama…');
    this.percent.set(0);
    try {
      await this.ipc.invoke(IPC.ollama.installRuntime);
      await this.runtime.checkHealth();
      this.running.set(false);
    } catch (error) {
      // A timeout ends only the wait for the answer, not the installation. So running stays true,
      // and a later progress event with a final status is what clears it.
      if (error instanceof IpcError && error.code === 'TIMEOUT') {
        this.status.set('Still setting up Ollama — this can take a while on a slow connection.');
        return;
      }
      this.running.set(false);
      const reason = failureText(error, 'Open the official download page to install it manually.');
      // After cancel() the reason goes into an info toast alone, and failure stays empty as
      // start() left it.
      if (!this.cancelled) this.failure.set(reason);
      this.toasts.show('Ollama setup did not finish', reason, this.cancelled ? 'info' : 'error');
    }
  }

  cancel(): void {
    this.cancelled = true;
    // The installation itself tells how it ended.
    void this.ipc.invoke(IPC.ollama.cancelInstall).catch(() => {});
  }

  private follow({ status, message, percent }: OllamaRuntimeProgress): void {
    this.status.set(message);
    this.percent.set(percent);
    this.running.set(!FINAL.includes(status));
    if (status === 'ready') void this.runtime.checkHealth();
  }
}
