/*
 * Runs downloads and deletions of models, and holds their progress in signals that several views
 * can read. `pull` and `uninstall` each mark their tag, wait for the IPC call, tell the listeners
 * and clear the mark at the end. Listeners are awaited before the mark goes, so a view does not
 * fall back to the old state in between. Progress arrives separately, as events matched by tag.
 */
import { Service, computed, inject, signal } from '@angular/core';

import { canonicalOllamaTag } from '#shared/ai/model-names';
import { IPC, IPC_EVENTS } from '#shared/channels';
import type { OllamaCatalogModel } from '#shared/records/local-model';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import type { RuntimeAddress } from './local-runtime';

/** A model came to a runtime, or left it. */
export interface ModelChange {
  readonly tag: string;
  readonly address: RuntimeAddress;
  readonly installed: boolean;
}

/** Takes the change in, so that nothing shows the state before it. */
type ChangeListener = (change: ModelChange) => Promise<void>;

/**
 * What is being installed or uninstalled, one model at a time. It outlives the panel that began it:
 * who comes back finds it still going on.
 */
@Service()
export class ModelPulls {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  /**
   * Panels come and go here while an operation runs. With no listener left, it still finishes.
   */
  private readonly listeners = new Set<ChangeListener>();
  /** The runtime that installs now. */
  private address: RuntimeAddress = {};
  /**
   * Tells a failure that the user caused by cancelling from a real one. Each pull resets it.
   */
  private cancelled = false;

  readonly pullingTag = signal<string | null>(null);
  readonly status = signal('');
  readonly percent = signal<number | null>(null);
  readonly uninstalling = signal<string | null>(null);
  readonly isBusy = computed(() => this.pullingTag() !== null || this.uninstalling() !== null);

  constructor() {
    this.ipc.on(IPC_EVENTS.ollamaPullProgress, ({ tag, status, percent }) => {
      // Drops late events of a pull that has ended. The tag must be exactly the one that `pull`
      // was given.
      if (tag !== this.pullingTag()) return;
      this.status.set(status);
      this.percent.set(percent);
    });
  }

  /** Tells of each change until the returned function is called. */
  follow(listener: ChangeListener): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  async pull(tag: string, address: RuntimeAddress): Promise<void> {
    // No await stands between this check and setting the tag, so two calls in a row cannot both
    // get through.
    if (this.pullingTag() !== null) return;
    this.pullingTag.set(tag);
    this.status.set('');
    this.percent.set(null);
    // Kept for `cancel`, which must reach the runtime that is downloading even if a panel has
    // since turned to another address.
    this.address = address;
    this.cancelled = false;
    try {
      await this.ipc.invoke(IPC.ollama.pullModel, { tag, ...address });
      this.toasts.success('Model installed', `${tag} is ready to use — checking what it can do.`);
      // Still inside the try, so `pullingTag` stays set until each listener has taken the model
      // in.
      await this.tell({ tag, address, installed: true });
    } catch (error) {
      // Cancelling can make the pending call reject. That is what the user wanted, so no error is
      // shown for it.
      if (!this.cancelled) {
        this.toasts.error('Install did not finish', failureText(error, 'You can try again.'));
      }
    } finally {
      // Runs after success, failure and cancelling alike; otherwise no further install could
      // begin.
      this.pullingTag.set(null);
    }
  }

  cancel(): void {
    const tag = this.pullingTag();
    if (tag === null) return;
    // Set before the request is sent, so that the rejection in `pull` already finds it.
    this.cancelled = true;
    // The pull itself tells how it ended.
    void this.ipc.invoke(IPC.ollama.cancelPull, { tag, ...this.address }).catch(() => {});
  }

  isPulling(tag: string): boolean {
    const pulled = this.pullingTag();
    // Compared in canonical form, so a card also recognises a pull that was started under another
    // spelling of its tag.
    return pulled !== null && canonicalOllamaTag(pulled) === canonicalOllamaTag(tag);
  }

  async uninstall({ tag, name }: OllamaCatalogModel, address: RuntimeAddress): Promise<void> {
    // Refuses during a pull as well, because `isBusy` covers both operations.
    if (this.isBusy()) return;
    this.uninstalling.set(tag);
    const failed = (reason: string) => this.toasts.error('Uninstall did not finish', reason);
    try {
      const { success } = await this.ipc.invoke(IPC.ollama.deleteModel, { tag, ...address });
      // A deletion can fail in two ways: the answer says so, or the call itself rejects. Both end
      // in the same toast title with a different reason.
      if (success) {
        this.toasts.success('Model uninstalled', `${name} was removed from this device.`);
        await this.tell({ tag, address, installed: false });
      } else {
        failed('The model may already be removed, or Ollama is unreachable.');
      }
    } catch (error) {
      failed(failureText(error, 'Try again.'));
    } finally {
      this.uninstalling.set(null);
    }
  }

  private async tell(change: ModelChange): Promise<void> {
    // All listeners start at once, and the slowest decides when this ends. Without listeners it
    // resolves straight away.
    await Promise.all([...this.listeners].map((listener) => listener(change)));
  }
}
