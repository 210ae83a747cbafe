import { Service, computed, inject } from '@angular/core';

import { providerLabel } from '#shared/ai/provider-label';
import { IPC, IPC_EVENTS } from '#shared/channels';
import type { AnswerOf, InputOf } from '#shared/commands/commands';
import type { ProviderConfig } from '#shared/records/provider';

import { IpcClient } from './ipc-client';
import { LoadedValue } from './loaded-value';

type ApprovalMode = ProviderConfig['agenticPolicy']['approvalMode'];

/** The AI agents that the user set up. Once loaded, the list follows every change. */
@Service()
export class ProviderStore {
  private readonly ipc = inject(IpcClient);
  private readonly list = new LoadedValue<readonly ProviderConfig[]>([]);

  readonly providers = this.list.value;
  readonly loaded = this.list.loaded;
  /** During the first load only, so that later ones do not flicker. */
  readonly loading = computed(() => this.list.loading() && !this.loaded());
  readonly isAgentConfigured = computed(() => this.providers().some(isAgentReady));

  constructor() {
    const events = [
      IPC_EVENTS.providerRateLimited,
      IPC_EVENTS.providersUpdated,
      IPC_EVENTS.organizationChanged,
    ];
    for (const event of events) {
      this.ipc.on(event, () => this.list.reload(() => this.load()));
    }
  }

  /** As the agent's card calls it; one that is gone by what was recorded. */
  nameOf(id: string | undefined, recorded: string): string {
    const agent = this.providers().find((each) => each.id === id);
    return agent ? providerLabel(agent) : recorded;
  }

  async load(): Promise<void> {
    await this.list.load(async () => {
      const providers = await this.ipc.invoke(IPC.provider.list);
      return Array.isArray(providers) ? providers : [];
    });
  }

  /** Stores an agent; without an id it adds one. */
  async upsert(provider: InputOf<typeof IPC.provider.update>): Promise<void> {
    await this.ipc.invoke(IPC.provider.update, provider);
    await this.load();
  }

  async setApprovalMode(providerId: string, approvalMode: ApprovalMode): Promise<void> {
    const agenticPolicy = await this.ipc.invoke(IPC.agent.setApprovalMode, {
      providerId,
      approvalMode,
    });
    this.list.change((providers) =>
      providers.map((provider) =>
        provider.id === providerId ? { ...provider, agenticPolicy } : provider,
      ),
    );
  }

  /** Makes it the default agent. */
  async activate(id: string): Promise<void> {
    await this.change(IPC.provider.activate, id);
  }

  async remove(id: string): Promise<void> {
    await this.change(IPC.provider.remove, id);
  }

  async removeMany(ids: readonly string[]): Promise<void> {
    if (ids.length === 0) return;
    const removals = await Promise.allSettled(
      ids.map((id) => this.ipc.invoke(IPC.provider.remove, { id })),
    );
    await this.load();
    const failed = removals.filter(({ status }) => status === 'rejected').length;
    if (failed > 0) throw new Error(`${failed} of ${ids.length} providers could not be deleted.`);
  }

  /** Tries the agent out. What it finds, such as new models, is in the list afterwards. */
  async test(id: string): Promise<AnswerOf<typeof IPC.provider.test>> {
    const result = await this.ipc.invoke(IPC.provider.test, { id });
    await this.load();
    return result;
  }

  /** Changes the list on disk, whose new state is the answer. */
  private async change(
    channel: typeof IPC.provider.activate | typeof IPC.provider.remove,
    id: string,
  ): Promise<void> {
    await this.list.load(() => this.ipc.invoke(channel, { id }));
  }
}

/** Whether an agent can run: it has its key or needs none, and one of its models was classified. */
export function isAgentReady(provider: ProviderConfig): boolean {
  const { providerName, apiProtocol, hasApiKey, model, models, modelClassifications } = provider;
  const isLocal =
    providerName === 'OLLAMA' || providerName === 'CUSTOM' || apiProtocol === 'OLLAMA_NATIVE';
  const names = models.length > 0 ? models : model ? [model] : [];
  return (hasApiKey || isLocal) && names.some((name) => modelClassifications[name]?.length);
}
