/*
 * Shows the user's MCP servers as cards and connects, edits or removes them on request. The
 * entries are computed from the signals of McpServers and from the open questions of McpRequests,
 * so a change in either redraws the cards. While the list exists, a timer has McpServers look for
 * changed states. The functions at the end derive a card's status, remark, facts and button,
 * testing the conditions in a fixed order so that the more pressing one wins.
 */
import { Dialog } from '@angular/cdk/dialog';
import { DestroyRef, Injectable, computed, inject } from '@angular/core';

import type { McpServerConfig, McpServerStatus } from '#shared/records/mcp-server';

import type { RecordAction } from '../../../kit/collection/record-actions';
import { copyToClipboard } from '../../../kit/small/clipboard';
import { CONNECTOR_FILTERS, type ConnectorEntry, ConnectorList } from '../connector-kind';
import { ConnectorRemoval } from '../usages/connector-removal';
import { openMcpServerEditor } from './editor/open-server-editor';
import { McpServers } from './mcp-servers';
import { McpRequests } from './requests/mcp-requests';
import { openThisComputer } from './this-computer/open-this-computer';

const FOLLOW_EVERY_MS = 3000;

/** The tools that people bring along: programs on this computer, and services that speak MCP. */
@Injectable()
export class McpServerList extends ConnectorList {
  private readonly servers;
  private readonly removal = inject(ConnectorRemoval);
  private readonly dialog = inject(Dialog);

  /**
   * The services are local constants because `this` is out of reach until super() returns, and the
   * computed list and the loader below close over them.
   */
  constructor() {
    const servers = inject(McpServers);
    const requests = inject(McpRequests);
    const dialog = inject(Dialog);
    const answer = () => openThisComputer(dialog);
    super({
      noun: 'tool',
      records: computed(() => {
        // A set of server ids, so a server with several open questions is marked once.
        const asking = new Set(requests.questions().map(({ serverId }) => serverId));
        return servers.servers().map((server) => {
          const entry = entryOf(server, servers);
          // A question takes the place of the remark the entry already had, be it an error or a
          // pending sign-in, since the server is waiting for the user.
          return asking.has(server.id) ? { ...entry, remark: questionRemark(answer) } : entry;
        });
      }),
      identify: ({ id }) => id,
      nameOf: ({ name }) => name,
      filters: CONNECTOR_FILTERS,
      load: async () => {
        // Both are fetched side by side. If either fails, the whole load counts as failed.
        await Promise.all([servers.load(), requests.loadQuestions()]);
      },
    });
    this.servers = servers;
    // Started once per list and stopped when it is destroyed. Without the cleanup below, each
    // visit would leave another timer asking on.
    const timer = setInterval(() => void servers.follow(), FOLLOW_EVERY_MS);
    inject(DestroyRef).onDestroy(() => clearInterval(timer));
  }

  /** With what the servers ask, and what they work on. */
  showThisComputer(): Promise<void> {
    return openThisComputer(this.dialog);
  }

  create(): Promise<void> {
    return this.edit();
  }

  /**
   * Finds the server as it is now. An id that is no longer listed gives undefined, and no editor
   * opens.
   */
  open({ id }: Pick<ConnectorEntry, 'id'>): Promise<void> | undefined {
    const server = this.servers.servers().find((each) => each.id === id);
    return server && this.edit(server);
  }

  menuItems(entry: ConnectorEntry): readonly RecordAction[] {
    const { id } = entry;
    const server = this.servers.servers().find((each) => each.id === id);
    // A busy server also gets Disconnect, since that is how an attempt to connect is broken off.
    // The states are read when the menu is built.
    const canDisconnect = this.servers.statuses().get(id)?.connected || this.servers.busy().has(id);
    return [
      { id: 'edit', label: 'Edit', icon: 'edit', keys: 'Enter', run: () => this.open(entry) },
      canDisconnect
        ? { id: 'stop', label: 'Disconnect', icon: 'x', run: () => this.servers.disconnect(id) }
        : { id: 'connect', label: 'Connect', icon: 'plug', run: () => this.servers.connect(id) },
      ...(server?.oauthClientId
        ? [
            {
              id: 'revoke',
              label: 'Revoke access…',
              icon: 'lock' as const,
              run: () => this.servers.revoke(id),
            },
          ]
        : []),
      {
        id: 'remove',
        label: 'Remove',
        icon: 'trash',
        keys: 'Delete',
        danger: true,
        run: () => this.remove(entry),
      },
    ];
  }

  private async edit(server?: McpServerConfig): Promise<void> {
    // The editor gives nothing back when the user leaves without saving, and the list is then not
    // read again.
    if (await openMcpServerEditor(this.dialog, server)) await this.refresh();
  }

  private async remove(entry: ConnectorEntry): Promise<void> {
    if (await this.removal.remove('mcp', entry)) await this.refresh();
  }
}

/**
 * Called within the computed list, so the signals read here are what keeps a card current. The
 * status is undefined as long as none has been read for this server, and the code below allows for
 * that.
 */
function entryOf(server: McpServerConfig, servers: McpServers): ConnectorEntry {
  const { id, name, transport, command, endpointUrl } = server;
  const status = servers.statuses().get(id);
  const isBusy = servers.busy().has(id);
  const usages = servers.usages();
  const isLocal = transport === 'stdio';
  const place = isLocal ? command : (endpointUrl ?? '');
  const remark = remarkOf(status, servers.signInPages().get(id));
  // Undefined means that the server is not connected, and the card says so in words. A connected
  // server without an entry in the counts is shown with 0.
  const toolCount = status?.connected ? (servers.toolCounts().get(id) ?? 0) : undefined;
  return {
    id,
    name,
    group: isLocal ? 'Runs on this computer' : 'Answers on the web',
    status: stateOf(server, status, isBusy),
    text: place,
    ...(remark && { remark }),
    facts: [
      toolCount === undefined
        ? { label: 'Tools', value: 'Not known yet', hint: 'Known once connected' }
        : { label: 'Tools', value: toolCount.toLocaleString() },
      ...(server.oauthClientId
        ? [{ label: 'Access', value: `${status?.grantedScopes.length ?? 0} scopes` }]
        : []),
      ...(status?.capabilities.taskTools
        ? [
            {
              label: 'Durable tools',
              value: 'Yes',
              hint: 'Its tools can work for hours, also while Orvane is closed.',
            },
          ]
        : []),
    ],
    ...(usages && { usages: usages[id] ?? [] }),
    action: actionOf(server, status, servers),
    searchText: [name, place, 'mcp tool server runtime'].join(' '),
  };
}

/**
 * The card's button. It offers Disconnect once connected; otherwise its run starts a connection,
 * whatever the label says.
 */
function actionOf(
  { id }: McpServerConfig,
  status: McpServerStatus | undefined,
  servers: McpServers,
): NonNullable<ConnectorEntry['action']> {
  const isRunning = servers.busy().has(id);
  if (status?.connected) {
    return { label: 'Disconnect', icon: 'x', isRunning, run: () => servers.disconnect(id) };
  }
  // Without a status the server is treated as needing no sign-in, so the button says Connect. With
  // "expired", for example, it says Authorize.
  const isKnown = ['connected', 'not-required'].includes(status?.authorization ?? 'not-required');
  const label = isKnown ? 'Connect' : 'Authorize';
  return {
    label: isRunning ? 'Connecting…' : label,
    icon: 'plug',
    isRunning,
    run: () => servers.connect(id),
  };
}

/**
 * The first match wins. A server that failed before and is being tried again is busy and has an
 * error, and reads "Connecting…" and not "Needs attention". Whether it is enabled matters just
 * when nothing else applies.
 */
function stateOf(
  { enabled }: McpServerConfig,
  status: McpServerStatus | undefined,
  isBusy: boolean,
): ConnectorEntry['status'] {
  if (status?.connected) return { label: 'Connected', tone: 'ok' };
  if (isBusy || status?.authorization === 'connecting') {
    return { label: 'Connecting…', tone: 'muted' };
  }
  if (status?.error) return { label: 'Needs attention', tone: 'danger' };
  if (status?.authorization === 'expired') return { label: 'Sign-in expired', tone: 'warn' };
  return { label: enabled ? 'Disconnected' : 'Turned off', tone: 'muted' };
}

/**
 * The same remark for whichever server asks. Its button opens the view of this computer, where the
 * questions are.
 */
const questionRemark = (answer: () => unknown): ConnectorEntry['remark'] => ({
  text: 'It asks you something, and waits.',
  tone: 'warn',
  mend: { label: 'Answer', run: answer },
});

function remarkOf(
  status: McpServerStatus | undefined,
  signInPage: string | undefined,
): ConnectorEntry['remark'] {
  // Comes before the error, because an open sign-in is what the user can finish now. The address
  // can be copied in case the browser did not open.
  if (signInPage) {
    return {
      text: 'Finish signing in with your browser.',
      tone: 'warn',
      mend: { label: 'Copy address', run: () => copyToClipboard(signInPage) },
    };
  }
  if (status?.error) return { text: status.error, tone: 'danger' };
  // Missing scopes count once the authorization is connected. Before that, nothing has been
  // granted yet and the list would say little.
  const missing = status?.authorization === 'connected' ? status.missingScopes : [];
  return missing.length > 0
    ? { text: `Access that was not granted: ${missing.join(', ')}`, tone: 'warn' }
    : undefined;
}
