/*
 * Runs one HTTP server on the loopback address and keeps it in step with the saved settings.
 * Starting, stopping and reconfiguring go through one queue, so each finds `server` as the one
 * before left it. Settings are saved first and read back when the turn comes. A failed start is
 * kept in `lastError` instead of being thrown, and `status` joins it with the saved settings.
 */
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';

import { hasCode } from '#node/files/replace-file';
import { messageOf } from '#shared/errors';
import type { McpExposedItem, OwnMcpServerStatus } from '#shared/records/own-mcp-server';

import { recordAudit } from '../audit/audit';
import { createLogger } from '../core/logger';
import { answerRequest, ENDPOINT_PATH, refuse } from './answer-request';
import { toolCandidates } from './build-server';
import { isPort, serverSettings } from './server-settings';

const HOST = '127.0.0.1';

/** What is left out stays as it is. */
interface ServerChange {
  readonly enabled?: boolean | undefined;
  readonly port?: number | undefined;
  readonly exposed?: readonly McpExposedItem[] | undefined;
  readonly exposeKnowledge?: boolean | undefined;
}

const log = createLogger('mcp-server');

let server: Server | null = null;
let lastError: string | null = null;
/**
 * The end of the queue. A change that fails is swallowed for the next one in line, while its own
 * caller still gets the error.
 */
let lastTurn: Promise<void> = Promise.resolve();

/** Offers apps, workflows and the knowledge base of the user to other programs on this machine. */
export const orvaneMcpServer = {
  start: (): Promise<void> =>
    inTurn(async () => void (serverSettings.enabled() && (await listen()))),
  stop: (): Promise<void> => inTurn(close),

  status(): OwnMcpServerStatus {
    const enabled = serverSettings.enabled();
    const port = serverSettings.port();
    return {
      enabled,
      running: server !== null,
      port,
      endpoint: `http://${HOST}:${port}${ENDPOINT_PATH}`,
      token: enabled ? serverSettings.token() : null,
      exposed: serverSettings.exposed(),
      exposeKnowledge: serverSettings.exposeKnowledge(),
      error: lastError,
      candidates: toolCandidates(),
    };
  },

  async configure(change: ServerChange): Promise<OwnMcpServerStatus> {
    const { enabled, port, exposed, exposeKnowledge } = change;
    if (port !== undefined) {
      // Checked before anything is saved, so a bad port leaves the other settings of the same
      // change untouched too.
      if (!isPort(port)) throw new Error('Choose a port between 1024 and 65535.');
      serverSettings.setPort(port);
    }
    // An empty list passes this test and takes back everything that was exposed.
    if (exposed) serverSettings.setExposed(exposed);
    if (exposeKnowledge !== undefined) serverSettings.setExposeKnowledge(exposeKnowledge);
    if (enabled !== undefined) serverSettings.setEnabled(enabled);
    // Naming either one counts, even with its old value: a running server is then closed and, if
    // still enabled, opened anew.
    const isMoved = enabled !== undefined || port !== undefined;
    await inTurn(() => followSettings(isMoved));
    const { exposed: items, ...now } = orvaneMcpServer.status();
    recordAudit({
      action: 'MCP Server Configured',
      newValue: {
        enabled: now.enabled,
        port: now.port,
        exposed: items.length,
        exposeKnowledge: now.exposeKnowledge,
      },
    });
    return { ...now, exposed: items };
  },

  /** Every request is checked against the token of its moment. */
  regenerateToken(): OwnMcpServerStatus {
    serverSettings.renewToken();
    recordAudit({ action: 'MCP Server Token Regenerated', newValue: {} });
    return orvaneMcpServer.status();
  },
};

/** One change after the other: two at once would take the port from each other. */
const inTurn = (change: () => Promise<void>): Promise<void> =>
  (lastTurn = lastTurn.catch(() => {}).then(change));

async function followSettings(isMoved: boolean): Promise<void> {
  if (!serverSettings.enabled()) {
    await close();
    lastError = null;
    return;
  }
  // A change of the exposed items alone leaves a running server and its connections in place.
  if (isMoved || !server) await listen();
}

/** Never fails: `lastError` says what went wrong. */
async function listen(): Promise<void> {
  await close();
  const port = serverSettings.port();
  const next = createServer((request, response) => {
    answerRequest(request, response).catch((error: unknown) => {
      log.warn('MCP server request failed', { error });
      refuse(response, 500, 'The Orvane MCP server could not handle that request.');
    });
  });
  try {
    serverSettings.ensureToken();
    // `once` rejects when an `error` event comes first, which brings a taken port to the catch
    // below. Its own error listener is gone afterwards, and Node throws an `error` event that
    // nobody listens for, hence the next line.
    await once(next.listen(port, HOST), 'listening');
    next.on('error', (error) => log.warn('The MCP server has a problem', { error }));
    server = next;
    lastError = null;
    log.info('Orvane MCP server listening', { port });
  } catch (error) {
    lastError = hasCode(error, ['EADDRINUSE'])
      ? `Port ${port} is already in use on this machine. Choose another port.`
      : `The MCP server could not start: ${messageOf(error)}`;
    log.warn('Orvane MCP server could not start', { port, error });
  }
}

async function close(): Promise<void> {
  const closing = server;
  server = null;
  if (!closing) return;
  // Listening starts before the closing, so the event can't be missed. `close` alone would wait
  // for open connections; cutting them lets the event come.
  const closed = once(closing, 'close');
  closing.close();
  closing.closeAllConnections();
  await closed;
}
