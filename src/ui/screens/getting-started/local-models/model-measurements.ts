/*
 * Mirrors the measuring queue that arrives over IPC and writes finished profiles into the
 * runtime's catalogue. `qualify` only sends a request and remembers its tag; the outcome comes
 * later as an event. Outcomes for the current runtime update the catalogue whoever asked for them,
 * but a toast appears only for a remembered tag.
 */
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { canonicalOllamaTag } from '#shared/ai/model-names';
import { IPC, IPC_EVENTS } from '#shared/channels';
import type {
  OllamaCatalogModel,
  QualificationOutcome,
  QualificationQueue,
} from '#shared/records/local-model';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { LocalRuntime } from './local-runtime';

const FAILED = 'Could not check this model';
const TRY_AGAIN = 'Try again while Ollama is running.';

/** Follows how models are measured, one after another, and tells the outcome of what was asked for here. */
@Injectable()
export class ModelMeasurements {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly runtime = inject(LocalRuntime);
  /**
   * Tags whose outcome the user is waiting for. An entry goes when the outcome is taken in, the
   * request fails or the user cancels.
   */
  private readonly manuallyRequested = new Set<string>();

  readonly queue = signal<QualificationQueue>({ running: null, pending: [] });
  /**
   * Looks at the running model only; pending ones alone do not make the queue busy.
   */
  readonly queueBusy = computed(() => this.queue().running !== null);

  constructor() {
    const subscriptions = [
      this.ipc.on(IPC_EVENTS.ollamaQualificationQueue, (queue) => this.queue.set(queue)),
      this.ipc.on(IPC_EVENTS.ollamaQualificationChanged, (outcome) => this.takeIn(outcome)),
    ];
    // `on` returns the function that ends a subscription. Without these calls the handlers would
    // go on writing to an instance that is gone.
    inject(DestroyRef).onDestroy(() => subscriptions.forEach((stop) => stop()));
  }

  isMeasuring(tag: string): boolean {
    const { running } = this.queue();
    // The null check comes first, as there is no tag to compare while nothing runs.
    return running !== null && canonicalOllamaTag(running) === canonicalOllamaTag(tag);
  }

  isQueued(tag: string): boolean {
    return this.queue().pending.map(canonicalOllamaTag).includes(canonicalOllamaTag(tag));
  }

  /** Has a model measured afresh. The result comes later. */
  async qualify({ tag, category, isInstalled }: OllamaCatalogModel): Promise<void> {
    // A model that is running or pending is not asked for twice, and one that is not installed
    // cannot be measured.
    if (!isInstalled || this.isMeasuring(tag) || this.isQueued(tag)) return;
    // Remembered before the request goes out, so that an outcome arriving before the call returns
    // is still recognised.
    this.manuallyRequested.add(tag);
    try {
      await this.ipc.invoke(IPC.ollama.qualifyModel, { tag, category, ...this.runtime.address() });
    } catch (error) {
      // The failure is told here, so the tag is forgotten and a later outcome does not bring a
      // second toast.
      this.manuallyRequested.delete(tag);
      this.toasts.error(FAILED, failureText(error, TRY_AGAIN));
    }
  }

  cancel(tag: string): void {
    // Nobody has to be told of a failure that they have asked for.
    this.manuallyRequested.delete(tag);
    const running = this.queue().running ?? tag;
    void this.ipc
      .invoke(IPC.ollama.cancelQualification, { tag: running, ...this.runtime.address() })
      .catch(() => {});
  }

  private takeIn({ tag, baseUrl, profile, error }: QualificationOutcome): void {
    // Another runtime may have a model of the same tag, whose profile must not replace the one
    // shown here.
    if (baseUrl !== this.runtime.targetBaseUrl()) return;
    // `delete` answers whether the tag was there, so one step both reads the mark and clears it.
    const wasRequested = this.manuallyRequested.delete(tag);
    if (profile) {
      const measured = canonicalOllamaTag(tag);
      // Builds a new array and a new object for the measured model, as signals notice a change by
      // identity. The other models stay the same objects.
      this.runtime.catalog.update((models) =>
        models.map((model) =>
          canonicalOllamaTag(model.tag) === measured
            ? { ...model, capabilityProfile: profile }
            : model,
        ),
      );
      if (wasRequested) this.toasts.success(`${tag} was checked`, profile.recommendation);
    } else if (wasRequested) {
      // An empty error text falls back to the advice too, which `??` would not do.
      this.toasts.error(FAILED, error || TRY_AGAIN);
    }
  }
}
