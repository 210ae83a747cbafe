import { DestroyRef, Injectable, inject, signal } from '@angular/core';

import { providerLabel } from '#shared/ai/provider-label';
import { IPC } from '#shared/channels';
import type { ModelCapability } from '#shared/records/provider';

import { IpcClient } from '../../../services/ipc-client';
import { ProviderStore } from '../../../services/provider-store';
import { ToastService } from '../../../services/toast';
import type { Agent } from '../agent-texts';
import { ModelClassificationDialog } from './open-classification-dialog';

/** Measures the models of agents that are set up, and keeps what the user says they are for. */
@Injectable()
export class StoredClassification {
  private readonly ipc = inject(IpcClient);
  private readonly store = inject(ProviderStore);
  private readonly toasts = inject(ToastService);
  private readonly dialog = inject(ModelClassificationDialog);
  private readonly page = inject(DestroyRef);

  /** The agent whose default model is measured again. */
  readonly classifying = signal<string | null>(null);
  /** The key of the one model that is measured. */
  readonly classifyingModel = signal<string | null>(null);

  readonly modelKey = (agentId: string, model: string): string => `${agentId}\n${model}`;

  /** Measures one model, and then asks what it is for. This takes minutes. */
  async classifyOne(agent: Agent, model: string): Promise<void> {
    if (this.classifyingModel() !== null || this.classifying() !== null) return;
    this.classifyingModel.set(this.modelKey(agent.id, model));
    let suggested: ModelCapability[] = [];
    let measured = false;
    try {
      const { capabilities } = await this.ipc.invoke(IPC.provider.classify, {
        id: agent.id,
        model,
      });
      suggested = capabilities
        .filter(({ status }) => status !== 'failed')
        .map(({ capability }) => capability);
      measured = true;
    } catch {
      // The dialog says that there is no measurement, and the user decides alone.
    } finally {
      this.classifyingModel.set(null);
    }
    // Minutes later, the user may be elsewhere, or the agent gone.
    const now = this.store.providers().find(({ id }) => id === agent.id);
    if (now && !this.page.destroyed) {
      await this.openClassificationDialog(now, model, { suggested, measured });
    }
  }

  /** Measures the agent's default model again. What it may be used for stays. */
  async reclassify(agent: Agent): Promise<void> {
    await this.toasts.once([this.classifying, agent.id], 'Check Failed', async () => {
      await this.ipc.invoke(IPC.provider.classify, { id: agent.id });
      await this.store.load();
      this.toasts.success(
        'Capabilities re-checked',
        `${providerLabel(agent)} has been measured again.`,
      );
    });
  }

  private async openClassificationDialog(
    agent: Agent,
    model: string,
    suggestion: { readonly suggested: readonly ModelCapability[]; readonly measured: boolean },
  ): Promise<void> {
    const current = agent.modelClassifications[model] ?? [];
    const chosen = await this.dialog.ask({
      model,
      agentLabel: providerLabel(agent),
      current,
      ...suggestion,
    });
    if (!chosen) return;
    await this.toasts.orTell('Could not save', async () => {
      await this.ipc.invoke(IPC.provider.setModelClassifications, {
        id: agent.id,
        model,
        classifications: [...chosen],
      });
      await this.store.load();
      this.toasts.success('Classification saved', `${model} is now available where it fits.`);
    });
  }
}
