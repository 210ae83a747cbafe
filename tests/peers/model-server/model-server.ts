import {
  createServer,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type ServerResponse,
} from 'node:http';
import type { AddressInfo } from 'node:net';
import { text as readText } from 'node:stream/consumers';

import { sendChatReply, sendJson, type ChatReply } from './chat-reply';
import { libraryRoutes } from './model-library';
import { wireFormats, type ChatRequest, type ServedProtocol } from './wire-formats';

/** A text alone is the whole answer. */
export type Answer = string | ChatReply;

export interface ModelServerOptions {
  /** Without it a free one is taken. */
  readonly port?: number;
  /** What the server has. Calls for other models fail; without a list every name works. */
  readonly models?: readonly string[];
  /** Answers the chats for which the script has nothing. By default it repeats the last message. */
  readonly answer?: (chat: ChatRequest) => Answer;
  /** Hears of each request once it has come in. */
  readonly onCall?: (call: ServerCall) => void;
}

export interface ModelServer {
  /** What to enter as the base address of an agent, by its protocol. */
  readonly baseUrls: Readonly<Record<ServedProtocol, string>>;
  /** The answers to the next chats, in order. */
  readonly script: Answer[];
  /** Every request so far. */
  readonly calls: readonly ServerCall[];
  stop(): void;
}

export interface ServerCall {
  /** "POST /v1/chat/completions", with the query. */
  readonly request: string;
  readonly headers: IncomingHttpHeaders;
  readonly body: unknown;
  /** Null for everything but chats. */
  readonly chat: ChatRequest | null;
  /** "dropped" as soon as the connection closes before the end of the answer. */
  readonly ended: Promise<'answered' | 'dropped'>;
}

const DEFAULT_MODELS = ['llama3.1:8b', 'claude-sonnet-4', 'gemini-2.5-flash', 'nomic-embed-text'];

const CHAT_PATHS: readonly (readonly [path: RegExp, protocol: ServedProtocol])[] = [
  [/^\/api\/chat$/, 'OLLAMA_NATIVE'],
  [/\/chat\/completions$/, 'OPENAI_COMPATIBLE'],
  [/\/messages$/, 'ANTHROPIC'],
  [/:(?:generateContent|streamGenerateContent)$/, 'GEMINI'],
];

/** A provider of AI models on loopback that speaks four protocols, and fails when it is told to. */
export async function startModelServer({
  port = 0,
  models,
  answer = ({ messages }) => `You said: ${messages.at(-1)?.text}`,
  onCall,
}: ModelServerOptions = {}): Promise<ModelServer> {
  const installed = [...(models ?? DEFAULT_MODELS)];
  const script: Answer[] = [];
  const calls: ServerCall[] = [];

  const refusalOf = (model: string): ChatReply | undefined => {
    if (models && !installed.includes(model)) {
      return { status: 404, error: `The model "${model}" does not exist` };
    }
    return /embed/.test(model)
      ? { status: 400, error: `"${model}" does not support chat` }
      : undefined;
  };

  const serve = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const { method = '', url: path = '', headers } = request;
    const url = new URL(path, 'http://localhost');
    const { promise: ended, resolve: end } = Promise.withResolvers<'answered' | 'dropped'>();
    response.on('close', () => end(response.writableFinished ? 'answered' : 'dropped'));

    const text = await readText(request);
    const body: unknown = text ? JSON.parse(text) : null;
    const protocol = CHAT_PATHS.find(([pattern]) => pattern.test(url.pathname))?.[1];
    const format = protocol && wireFormats[protocol];
    const chat = format?.readChat(body, url) ?? null;
    const call = { request: `${method} ${path}`, headers, body, chat, ended };
    calls.push(call);
    onCall?.(call);

    if (format && chat) {
      const reply = refusalOf(chat.model) ?? script.shift() ?? answer(chat);
      await sendChatReply(
        response,
        format,
        chat,
        typeof reply === 'string' ? { text: reply } : reply,
      );
      return;
    }
    const route = libraryRoutes[`${method} ${url.pathname}`];
    if (route) await route(response, { models: installed, body: Object(body) });
    else sendJson(response, { error: `Nothing answers ${method} ${path}` }, 404);
  };

  const server = createServer((request, response) => {
    serve(request, response).catch((error) => sendJson(response, { error: String(error) }, 400));
  });
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    baseUrls: {
      OLLAMA_NATIVE: origin,
      OPENAI_COMPATIBLE: `${origin}/v1`,
      ANTHROPIC: `${origin}/v1`,
      GEMINI: `${origin}/v1beta`,
    },
    script,
    calls,
    stop() {
      server.close();
      server.closeAllConnections();
    },
  };
}
