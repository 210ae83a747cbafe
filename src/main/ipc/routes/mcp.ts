/*
 * Manages connections to MCP servers through mcpManager, and passes on durable tasks and
 * elicitations. Connecting takes one of two paths, depending on whether the server needs a
 * sign-in.
 */
import * as channels from '#shared/channels/mcp';

import { mcpManager } from '../../mcp/mcp-manager';
import { listDurableTasks } from '../../mcp/requests/durable-task-records';
import { listElicitations, resolveElicitation } from '../../mcp/requests/elicitation-requests';
import { openTrustedExternalUrl } from '../../window/external-address';
import { routesFor } from '../handle';

export const mcpRoutes = routesFor(channels, {
  list: () => mcpManager.list(),
  upsert: (server) => mcpManager.upsert(server),
  remove({ id }) {
    mcpManager.remove(id);
    return { id };
  },
  tools: () => mcpManager.tools(),
  statuses: () => mcpManager.statuses(),
  async connect({ id }) {
    // Without a pending sign-in the reconnect is awaited, so connected: true is not sent if it
    // fails.
    if (!mcpManager.needsSignIn(id)) {
      await mcpManager.reconnect(id);
      return { connected: true };
    }
    const started = await mcpManager.beginAuthorization(id);
    const browserOpened = await openTrustedExternalUrl(started.authorizationUrl);
    // No connected flag here: the flow has only begun, and awaitingAuthorization tells the window
    // that the user must still finish it in the browser.
    return { ...started, browserOpened, awaitingAuthorization: true };
  },
  async disconnect({ id }) {
    await mcpManager.disconnectServer(id);
    return { disconnected: true };
  },
  async revoke({ id }) {
    await mcpManager.revokeAuthorization(id);
    return { revoked: true };
  },
  durableTasks: () => listDurableTasks(),
  cancelTask: ({ id }) => mcpManager.cancelDurableTask(id),
  elicitations: () => listElicitations(),
  resolveElicitation: ({ id, action, content }) => resolveElicitation(id, action, content),
});
