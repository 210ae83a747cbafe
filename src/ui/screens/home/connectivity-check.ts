/*
 * Tests on request whether the network and the active agents can be reached. checkConnectivity()
 * clears the old results, asks for the network first, reloads the providers and then tests the
 * active ones in parallel. The signals carry the outcome to the page, and checkingConn keeps a
 * second check from starting meanwhile.
 */
import { Injectable, inject, signal } from '@angular/core';

import { providerLabel } from '#shared/ai/provider-label';
import { IPC } from '#shared/channels';

import { failureText } from '../../services/failure-text';
import { IpcClient } from '../../services/ipc-client';
import { ProviderStore } from '../../services/provider-store';

interface TestedProvider {
  readonly name: string;
  readonly ok: boolean;
  /** In milliseconds. */
  readonly latency?: number;
  readonly message?: string;
}

/** Whether the network and the default agent answer. It asks when the user wants to know. */
@Injectable()
export class ConnectivityCheck {
  private readonly ipc = inject(IpcClient);
  private readonly providers = inject(ProviderStore);

  readonly checkingConn = signal(false);
  /** Null before the first check. */
  readonly connResult = signal<boolean | null>(null);
  readonly providerStatuses = signal<readonly TestedProvider[]>([]);

  async checkConnectivity(): Promise<void> {
    if (this.checkingConn()) return;
    this.checkingConn.set(true);
    this.connResult.set(null);
    this.providerStatuses.set([]);
    try {
      const isReachable = await this.ipc.invoke(IPC.metrics.checkConnectivity);
      await this.providers.load();
      const tested: TestedProvider[] = [];
      const active = this.providers.providers().filter((provider) => provider.active);
      await Promise.all(
        active.map(async (provider) => {
          // Results are added as the tests finish, so the quickest agent comes first, whatever its
          // place in the store.
          tested.push(await this.test(provider.id, providerLabel(provider)));
        }),
      );
      this.providerStatuses.set(tested);
      // With no active agent, every() is true for the empty list and the network alone decides.
      // With a reachable network and one failed agent of two, the result is false.
      this.connResult.set(isReachable && tested.every(({ ok }) => ok));
    } catch {
      this.connResult.set(false);
    } finally {
      this.checkingConn.set(false);
    }
  }

  /**
   * Turns a rejected test into a result that is not ok. Without this, one failing agent would
   * reject Promise.all and the results of the others would be lost.
   */
  private async test(id: string, name: string): Promise<TestedProvider> {
    try {
      const { ok, latencyMs, message } = await this.providers.test(id);
      return { name, ok, latency: latencyMs, message };
    } catch (error) {
      return { name, ok: false, message: failureText(error, 'The agent could not be tested.') };
    }
  }
}
