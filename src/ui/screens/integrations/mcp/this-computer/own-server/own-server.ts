/*
 * Keeps the state of the application's own MCP server for the card and sends every change of it
 * over IPC. Loading, configuring and renewing the token all end by replacing the one status
 * signal, from which the exposed count and the checks of single items are derived. Changes share
 * the busy signal, and a failed configuration loads the status again.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { McpExposedItem, OwnMcpServerStatus } from '#shared/records/own-mcp-server';

import { ConfirmService } from '../../../../../kit/confirm/confirm';
import { failureText } from '../../../../../services/failure-text';
import { IpcClient } from '../../../../../services/ipc-client';
import { ToastService } from '../../../../../services/toast';

type Settings = Pick<OwnMcpServerStatus, 'enabled' | 'port' | 'exposed' | 'exposeKnowledge'>;

/** The application's own MCP server, as the card shows and changes it. */
@Injectable()
export class OwnServer {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);

  /**
   * Stays undefined until a first answer arrives, so readers need a fallback.
   */
  readonly status = signal<OwnMcpServerStatus | undefined>(undefined);
  readonly busy = signal(false);
  readonly loadError = signal('');

  /** What clients see of it: tools that are turned off are not there. */
  readonly exposedCount = computed(() => {
    const status = this.status();
    if (!status) return 0;
    // An item can stay exposed while it is turned off, and then it does not count. Two enabled
    // exposed items, one disabled exposed item and the knowledge base give 3.
    const offered = status.candidates.filter((item) => item.enabled && this.isExposed(item));
    return offered.length + (status.exposeKnowledge ? 1 : 0);
  });

  async load(): Promise<void> {
    this.loadError.set('');
    try {
      this.status.set(await this.ipc.invoke(IPC.mcp.serverStatus));
    } catch (error) {
      // The status is left as it was, so a failed reload keeps the last known one.
      this.loadError.set(failureText(error, 'The MCP server settings could not be read.'));
    }
  }

  isExposed({ kind, id }: McpExposedItem): boolean {
    // Kind and id are compared together, so items of different kinds may share an id.
    return (this.status()?.exposed ?? []).some((item) => item.kind === kind && item.id === id);
  }

  /**
   * Sends the whole list, not the difference. The item is filtered out before it is added again,
   * so offering it twice leaves one entry.
   */
  toggleItem({ kind, id }: McpExposedItem, isOffered: boolean): Promise<void> {
    const exposed = this.status()?.exposed ?? [];
    const others = exposed.filter((item) => item.kind !== kind || item.id !== id);
    return this.configure({ exposed: isOffered ? [...others, { kind, id }] : others });
  }

  async configure(change: Partial<Settings>): Promise<void> {
    await this.toasts.once(
      this.busy,
      async (error) => {
        this.toasts.error('MCP server not updated', failureText(error, 'Try again.'));
        // Brings back the settings in force, which the boxes of the card then show.
        await this.load();
      },
      async () => {
        // The list goes along only when the change has one, so a new port does not touch it. An
        // empty array is truthy and is sent, which is how the last item gets withdrawn.
        const { exposed, ...others } = change;
        const status = await this.ipc.invoke(IPC.mcp.serverConfigure, {
          ...others,
          ...(exposed && { exposed: [...exposed] }),
        });
        this.status.set(status);
        // Only a change that itself switches the server on is announced, not a new port on a
        // running one.
        if (change.enabled && status.running) {
          this.toasts.success(
            'Orvane MCP server on',
            'Choose the tools to offer, then connect a client.',
          );
        }
      },
    );
  }

  async regenerate(): Promise<void> {
    const agreed = await this.confirmations.confirm({
      title: 'Create a new token?',
      message: 'Clients using the current token stop working until you give them the new one.',
      confirmText: 'New token',
    });
    // Busy is checked after the question, because another change may have begun while it was open.
    if (!agreed || this.busy()) return;
    await this.toasts.once(this.busy, 'Token not changed', async () => {
      this.status.set(await this.ipc.invoke(IPC.mcp.serverRegenerateToken));
      this.toasts.success('New token created', 'Update the configuration in your AI tools.');
    });
  }
}
