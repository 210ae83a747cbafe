import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';

import type { IncomingWebhookResult, WebhookRequest } from '#shared/records/webhook';
import { recordOf } from '#shared/workflow/json-value';

import { createLogger } from '../core/logger';
import { handleIncoming, noteOversized } from './deliveries/handle-incoming';
import { collectRequestBody, flattenHeaders, parseBody } from './request-body';

export const WEBHOOK_PORT = 4280;
const HOST = '127.0.0.1';
const MAX_BODY = 262_144;
/** How long a sender may take for a whole delivery. */
const REQUEST_TIMEOUT_MS = 60_000;

const TRIGGER_PATH = /^\/hooks\/([\w-]+)\/?$/;

const log = createLogger('webhook-server');

let server: Server | null = null;

/** Takes the deliveries that reach this computer. Only programs on it can connect. */
export const webhookServer = {
  /**
   * Resolves to whether Orvane listens on its port now. After a failure, another program may hold the
   * port: calling it again tries again.
   */
  async start(port = WEBHOOK_PORT): Promise<boolean> {
    if (server)
      return (
        server.listening ||
        once(server, 'listening').then(
          () => true,
          () => false,
        )
      );
    const next = createServer(
      { requestTimeout: REQUEST_TIMEOUT_MS },
      (request, response) => void handle(request, response),
    );
    server = next;
    try {
      await once(next.listen(port, HOST), 'listening');
    } catch (error) {
      log.error('Webhook server error', { port, error });
      if (server === next) server = null;
      return false;
    }
    next.on('error', (error) => log.error('Webhook server error', { error }));
    log.info('Webhook receiver listening', { port });
    return true;
  },

  stop(): void {
    server?.close();
    server?.closeAllConnections();
    server = null;
  },

  isRunning: (): boolean => server?.listening ?? false,
};

async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { pathname } = URL.parse(request.url ?? '', `http://${HOST}`) ?? {};
  const token = TRIGGER_PATH.exec(pathname ?? '')?.[1];
  if (request.method !== 'POST' || !token) {
    return answer(response, 404, { ok: false, error: 'Not found' });
  }
  let raw: string | undefined;
  try {
    raw = await collectRequestBody(request, MAX_BODY);
  } catch (error) {
    log.error('Webhook request stream error', { error });
    return refuse(response, 400, 'Bad request');
  }
  if (raw === undefined) {
    refuse(response, 413, 'Payload too large');
    try {
      noteOversized(token);
    } catch (error) {
      log.warn('A refused webhook could not be listed', { error });
    }
    return;
  }
  try {
    const headers = flattenHeaders(request.headers);
    const body = parseBody(raw, headers['content-type'] ?? '');
    const result = await handleIncoming(token, { headers, body, raw });
    const { statusCode = result.ok ? 200 : 500 } = result;
    const expected = expectedAnswer({ body, raw }, result);
    answer(response, expected ? 200 : statusCode, expected ?? result);
  } catch (error) {
    log.error('Webhook handling failed', { error });
    answer(response, 500, { ok: false, error: 'Internal error' });
  }
}

function answer(response: ServerResponse, status: number, body: object): void {
  if (response.headersSent) return;
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body));
}

function refuse(response: ServerResponse, status: number, reason: string): void {
  if (!response.headersSent) response.writeHead(status).end(reason);
}

/** The interactions of Discord that want an answer of their own: a trial call, and a command. */
const DISCORD_PING = 1;
const DISCORD_COMMAND = 2;
const DISCORD_MESSAGE = 4;

/** What some services want to read in place of what became of the delivery. */
function expectedAnswer(
  { body, raw }: Pick<WebhookRequest, 'body' | 'raw'>,
  result: IncomingWebhookResult,
): object | undefined {
  const { type, challenge, application_id: application } = recordOf(body);
  // A refused call gets no such answer: services try out whether unsigned ones are refused.
  const isRefused = result.statusCode !== undefined && result.statusCode !== 200;
  if (isRefused) return undefined;
  if (type === DISCORD_COMMAND && application !== undefined) {
    return { type: DISCORD_MESSAGE, data: { content: wordsFor(result) } };
  }
  if (isSlackCommand(raw)) return { text: wordsFor(result) };
  if (!result.ok) return undefined;
  if (type === 'url_verification') return { challenge };
  return type === DISCORD_PING ? { type: DISCORD_PING } : undefined;
}

/** Whoever typed one reads of an error unless the answer is a message. It comes as a form. */
function isSlackCommand(raw: string): boolean {
  const form = new URLSearchParams(raw);
  return form.has('command') && form.has('response_url');
}

/** For people in a chat, who see nothing of Orvane. */
function wordsFor({ created, ok, taskName }: IncomingWebhookResult): string {
  if (created) return `Orvane is working on it: ${taskName}`;
  return ok
    ? 'Orvane found nothing to do in this command.'
    : 'Orvane could not start a task. Its owner can try this command again.';
}
