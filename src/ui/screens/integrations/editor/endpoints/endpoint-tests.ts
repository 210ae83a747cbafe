import { Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import { pathParametersOf } from '#shared/connectors/path-parameters';
import type { EndpointTestResult } from '#shared/records/api-document';

import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';
import type { DraftEndpoint } from '../connector-draft';
import { ConnectorEditor } from '../connector-editor';

/** What came of the last test of an endpoint. */
export type TestOutcome = { readonly result: EndpointTestResult } | { readonly error: string };

/** Calls single endpoints of the draft, with values that are only for that. */
@Injectable()
export class EndpointTests {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly editor = inject(ConnectorEditor);

  private readonly samples = signal<Readonly<Record<string, string>>>({});
  private readonly outcomes = signal<ReadonlyMap<string, TestOutcome>>(new Map());
  /** The endpoint that is being called. */
  readonly testing = signal<string | undefined>(undefined);

  sample(endpoint: string, variable: string): string {
    return this.samples()[this.keyOf(endpoint, variable)] ?? '';
  }

  setSample(endpoint: string, variable: string, value: string): void {
    const key = this.keyOf(endpoint, variable);
    this.samples.update((samples) => ({ ...samples, [key]: value }));
  }

  outcome(endpoint: string): TestOutcome | undefined {
    return this.outcomes().get(this.keyOf(endpoint));
  }

  dismiss(endpoint: string): void {
    const key = this.keyOf(endpoint);
    this.outcomes.update((outcomes) => new Map([...outcomes].filter(([each]) => each !== key)));
  }

  async run({ id, path }: DraftEndpoint): Promise<void> {
    if (this.testing() !== undefined) return;
    const pathParams = pathParametersOf(path).map((key) => ({ key, value: this.sample(id, key) }));
    const missing = pathParams.filter(({ value }) => !value.trim()).map(({ key }) => key);
    if (missing.length > 0) {
      this.toasts.error('Sample Values Required', `Add test values for: ${missing.join(', ')}`);
      return;
    }
    const key = this.keyOf(id);
    this.testing.set(id);
    const outcome = await this.call(id, pathParams);
    this.outcomes.update((outcomes) => new Map(outcomes).set(key, outcome));
    this.testing.set(undefined);
  }

  private async call(
    endpointId: string,
    pathParams: { key: string; value: string }[],
  ): Promise<TestOutcome> {
    try {
      const integration = this.editor.request();
      const test = { integration, endpointId, pathParams };
      return { result: await this.ipc.invoke(IPC.integrations.testEndpoint, test) };
    } catch (error) {
      return { error: failureText(error, 'The endpoint could not be called.') };
    }
  }

  /** Another connector may have endpoints with the same ids. */
  private keyOf(...names: readonly string[]): string {
    return JSON.stringify([this.editor.visit, ...names]);
  }
}
