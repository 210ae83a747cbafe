import { Injectable, computed, inject, signal } from '@angular/core';

import { ProviderPresets } from '#shared/ai/provider-presets';
import { IPC } from '#shared/channels';
import type { ProviderTestResult } from '#shared/records/provider';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';
import { AgentDraft } from './agent-draft';
import { type AgentForm, recordOf } from './agent-form';

/** Tries out the agent in the editor before it is saved. */
@Injectable()
export class DraftTest {
  private readonly draft = inject(AgentDraft);
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();
  private readonly last = signal<
    { readonly connection: string; readonly result?: ProviderTestResult } | undefined
  >(undefined);

  private readonly current = computed(() => {
    const last = this.last();
    return last?.connection === connectionOf(this.draft.form()) ? last : undefined;
  });
  readonly testing = computed(() => this.current() !== undefined && !this.result());
  /** A result holds for the connection that was tried, and for no other. */
  readonly result = computed(() => this.current()?.result);
  /** Models of the agent that the service does not have. */
  readonly gone = computed(() => {
    const { models } = this.draft.form();
    return models.filter((model) => this.result()?.unavailableModels?.includes(model));
  });
  /** Models that answered, and that the agent does not have yet. */
  readonly found = computed(() => {
    const { models } = this.draft.form();
    return (this.result()?.models ?? []).filter((model) => !models.includes(model));
  });

  async run(): Promise<void> {
    if (this.testing()) return;
    const form = this.draft.form();
    const connection = connectionOf(form);
    const isLatest = this.request.begin();
    this.last.set({ connection });
    const result = await this.ipc
      .invoke(IPC.provider.testDraft, recordOf(form))
      .catch((error: unknown) => ({
        ok: false,
        message: failureText(error, 'Could not test this agent connection.'),
      }));
    if (!isLatest()) return;
    // What the test says of a model that was never the user's choice would only puzzle them.
    const told = this.takeAnswering(form, result) ? { ...result, suggestions: [] } : result;
    this.last.set({ connection, result: told });
  }

  /** The models of a preset grow old. One that did answer takes the place of those that did not. */
  private takeAnswering(form: AgentForm, { ok, models = [] }: ProviderTestResult): boolean {
    const [answering] = models;
    const isUntouched =
      this.draft.isNew() && String(this.draft.form().models) === String(form.models);
    const preset = ProviderPresets.find(({ id }) => id === this.draft.providerPreset());
    const isPreset = String(form.models) === String(preset?.values.models ?? []);
    if (!ok || !answering || !isUntouched || !isPreset) return false;
    if (form.models.some((model) => models.includes(model))) return false;
    this.draft.set({ models: [answering] });
    return true;
  }
}

/** What decides whether the agent answers. */
function connectionOf({
  models: _models,
  modelClassifications: _classifications,
  agenticPolicy: _policy,
  ...connection
}: AgentForm): string {
  return JSON.stringify(connection);
}
