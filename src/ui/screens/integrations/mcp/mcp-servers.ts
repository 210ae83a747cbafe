/*
 * Keeps the MCP servers, their live states, tool counts and usages in signals, and connects,
 * disconnects and revokes them over IPC. A load reads servers and states together and lets the
 * counts and usages follow. Callers are expected to call follow repeatedly: it notices changed
 * states and completes a sign-in that ended in the browser. The busy set marks servers with work
 * under way, and removing an id from it early is also how a cancelled attempt is kept from
 * reporting its failure.
 */
import { Service, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ConnectorUsage } from '#shared/connectors/connector-references';
import type { McpServerConfig, McpServerStatus } from '#shared/records/mcp-server';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';
import { ToastService } from '../../../services/toast';

/**
 * Compares by JSON text, so lists with the same items in another order count as different.
 */
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** The MCP servers of the user: how they are set up, how they are now, and connecting them. */
@Service()
export class McpServers {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);
  private readonly request = new LatestRequest();
  /**
   * Separate from the request above, as the states are also read by follow. With a shared one, a
   * poll during a load would outdate it and its servers would be dropped.
   */
  private readonly statusRequest = new LatestRequest();
  /** The states come often and seldom differ. */
  private readonly states = signal<readonly McpServerStatus[]>([], { equal: isSame });

  readonly servers = signal<readonly McpServerConfig[]>([]);
  readonly statuses = computed(
    () => new Map(this.states().map((status) => [status.serverId, status])),
  );
  /** How many tools each connected server offers. */
  readonly toolCounts = signal<ReadonlyMap<string, number>>(new Map());
  readonly usages = signal<Readonly<Record<string, readonly ConnectorUsage[]>> | undefined>(
    undefined,
  );
  /** Those that are being connected, or signed out of. */
  readonly busy = signal<ReadonlySet<string>>(new Set());
  /** Where the user signs in, by the server. Once that is done, the server is connected. */
  readonly signInPages = signal<ReadonlyMap<string, string>>(new Map());

  async load(): Promise<void> {
    const isLatest = this.request.begin();
    // Both run at once, and a failure of either rejects the load before the list is touched.
    const [servers] = await Promise.all([this.ipc.invoke(IPC.mcp.list), this.readStatuses()]);
    if (!isLatest()) return;
    this.servers.set(servers);
    void this.loadToolCounts();
    void this.loadUsages();
  }

  /** Servers come and go by themselves, and nothing tells of it. */
  async follow(): Promise<void> {
    // Nothing is asked without servers or while the window is hidden; the next call after it is
    // shown catches up.
    if (this.servers().length === 0 || document.hidden) return;
    const connected = this.connectedIds();
    // What cannot be read now is read in a moment.
    await this.readStatuses().catch(() => undefined);
    // Tool counts are fetched again when the connected servers changed, and not on each round.
    if (!isSame(connected, this.connectedIds())) void this.loadToolCounts();
    // The loop walks the map it started with, while each update puts a new map in the signal, so
    // removing a page does not disturb it.
    for (const id of this.signInPages().keys()) {
      const authorization = this.statuses().get(id)?.authorization;
      // The user is still signing in, so the page stays. Another outcome, or no status at all,
      // ends the wait and drops the address.
      if (authorization === 'connecting') continue;
      this.signInPages.update((pages) => new Map([...pages].filter(([each]) => each !== id)));
      // Signing in merely granted access, so the connection itself is made here. An expired or
      // failed sign-in is left to the user.
      if (authorization === 'connected') void this.connect(id);
    }
  }

  connect(id: string): Promise<void> {
    return this.whileBusy(id, 'Runtime could not connect', async () => {
      const answer = await this.ipc.invoke(IPC.mcp.connect, { id });
      // There are two kinds of answer: the server is connected, or the user has to sign in first.
      // In the second case the address is kept, and follow takes over from there.
      if ('connected' in answer) {
        this.toasts.success('Runtime connected');
        return;
      }
      this.signInPages.update((pages) => new Map(pages).set(id, answer.authorizationUrl));
      if (answer.browserOpened) this.toasts.success('Finish signing in with your browser');
      else this.toasts.warning('No browser opened', 'The card of the runtime has the address.');
    });
  }

  /** Also ends an attempt to connect. */
  async disconnect(id: string): Promise<void> {
    // Before the call, so that an attempt broken off by it finds its id gone and stays quiet about
    // the error.
    this.endBusy(id);
    await this.toasts.orTell('Runtime could not be disconnected', () =>
      this.ipc.invoke(IPC.mcp.disconnect, { id }),
    );
    // Shows the new state even if disconnecting failed. An error of the reload itself is
    // swallowed, and the earlier list stays.
    await this.load().catch(() => undefined);
  }

  async revoke(id: string): Promise<void> {
    const agreed = await this.confirmations.confirm({
      title: 'Disconnect this account?',
      message:
        'This revokes remote authorization where supported and removes all locally stored MCP OAuth tokens.',
      confirmText: 'Revoke access',
      danger: true,
    });
    if (!agreed) return;
    await this.whileBusy(id, 'Remote revocation incomplete', async () => {
      await this.ipc.invoke(IPC.mcp.revoke, { id });
      this.toasts.success('MCP access revoked');
    });
  }

  /**
   * Runs one piece of work per server at a time; a second call for the same id returns without
   * doing anything. The order is mark, work, reload, unmark.
   */
  private async whileBusy(id: string, failed: string, work: () => Promise<unknown>): Promise<void> {
    if (this.busy().has(id)) return;
    this.busy.update((ids) => new Set(ids).add(id));
    await this.toasts.orTell((error) => {
      // Who ended the attempt knows of it.
      if (this.busy().has(id)) this.toasts.error(failed, failureText(error, 'Try again.'));
    }, work);
    // The id stays busy during the reload. Unmarked earlier, the card would briefly show the old
    // state with its button ready again.
    await this.load().catch(() => undefined);
    this.endBusy(id);
  }

  /**
   * Harmless for an id that is not in the set, which happens when disconnect has already taken it
   * out.
   */
  private endBusy(id: string): void {
    this.busy.update((ids) => new Set([...ids].filter((each) => each !== id)));
  }

  private readonly connectedIds = (): string[] =>
    this.states().flatMap(({ serverId, connected }) => (connected ? [serverId] : []));

  /**
   * Rejects when the call fails, and leaves it to the caller to ignore that, as follow does, or to
   * pass it on, as load does.
   */
  private async readStatuses(): Promise<void> {
    const isLatest = this.statusRequest.begin();
    const states = await this.ipc.invoke(IPC.mcp.statuses);
    if (isLatest()) this.states.set(states);
  }

  private async loadToolCounts(): Promise<void> {
    // If the tools cannot be read, the earlier counts stay.
    const tools = await this.ipc.invoke(IPC.mcp.tools).catch(() => undefined);
    if (!tools) return;
    // Tools of servers a, a and b give counts of 2 for a and 1 for b. A server without tools has
    // no entry.
    const byServer = Map.groupBy(tools, ({ serverId }) => serverId);
    this.toolCounts.set(new Map([...byServer].map(([id, { length }]) => [id, length])));
  }

  private async loadUsages(): Promise<void> {
    const usages = await this.ipc
      .invoke(IPC.connectors.usages, { kind: 'mcp' })
      .catch(() => undefined);
    if (usages) this.usages.set(usages);
  }
}
