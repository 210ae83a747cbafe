/*
 * Answers the requests about models and embeddings with made-up but steady data. The handlers
 * share one list of models with the server that calls them: pulling adds to it and deleting takes
 * from it, so the next listing shows the change.
 */
import type { ServerResponse } from 'node:http';
import { setTimeout as delay } from 'node:timers/promises';

import { sendJson, tokensOf } from './chat-reply';

interface LibraryRequest {
  /** A list that the request may change. */
  readonly models: string[];
  /**
   * Clients name the model in either `name` or `model`, so the handlers look at both.
   */
  readonly body: {
    readonly name?: string;
    readonly model?: string;
    readonly input?: readonly string[];
  };
}

type LibraryHandler = (response: ServerResponse, request: LibraryRequest) => void | Promise<void>;

/** What providers answer beside chats, by method and path. */
export const libraryRoutes: Readonly<Record<string, LibraryHandler>> = {
  'GET /v1/models': (response, { models }) =>
    sendJson(response, { object: 'list', data: models.map((id) => ({ id, object: 'model' })) }),
  'GET /v1beta/models': (response, { models }) =>
    sendJson(response, { models: models.map((name) => ({ name: `models/${name}` })) }),
  'GET /api/tags': (response, { models }) =>
    sendJson(response, { models: models.map(installedModel) }),
  'GET /api/version': (response) => sendJson(response, { version: '0.12.0' }),
  'DELETE /api/delete': (response, { models, body }) => {
    // Without a name the search is for an empty string, and a name that is not in the list gives
    // 404.
    const index = models.indexOf(body.name ?? body.model ?? '');
    if (index >= 0) models.splice(index, 1);
    response.writeHead(index >= 0 ? 200 : 404).end();
  },
  'POST /api/pull': pullModel,
  'POST /api/embed': (response, { body: { input = [] } }) =>
    sendJson(response, { embeddings: input.map(embed), prompt_eval_count: tokensOf(input) }),
  'POST /v1/embeddings': (response, { body: { input = [] } }) =>
    sendJson(response, {
      data: input.map((text, index) => ({ index, embedding: embed(text) })),
      usage: { prompt_tokens: tokensOf(input), total_tokens: tokensOf(input) },
    }),
};

const MODEL_BYTES = 4_000_000_000;

/**
 * The digest is the name in hex, filled up with zeros: the 11 characters of "llama3.1:8b" give 22
 * digits and 42 zeros. The same name thus keeps its digest.
 */
function installedModel(name: string) {
  const digest = Buffer.from(name).toString('hex').padEnd(64, '0');
  return { name, model: name, size: MODEL_BYTES, digest, details: { parameter_size: '8B' } };
}

const PULL_STEPS = 40;

/**
 * Sends one JSON object per line. The 40 steps of 50 ms take about two seconds and report
 * 100,000,000 bytes more each time. If the client leaves before the end, the model is not added.
 */
async function pullModel(
  response: ServerResponse,
  { models, body }: LibraryRequest,
): Promise<void> {
  const name = body.model ?? body.name ?? '';
  const tell = (progress: object) => response.write(`${JSON.stringify(progress)}\n`);
  response.writeHead(200, { 'content-type': 'application/x-ndjson' });
  tell({ status: 'pulling manifest' });
  for (let step = 1; step <= PULL_STEPS && !response.destroyed; step++) {
    await delay(50);
    const completed = (MODEL_BYTES / PULL_STEPS) * step;
    tell({ status: 'pulling layers', total: MODEL_BYTES, completed });
  }
  if (response.destroyed) return;
  // Pulling a model again must not list it twice.
  if (!models.includes(name)) models.push(name);
  tell({ status: 'success' });
  response.end();
}

const DIMENSIONS = 64;

/** A vector of length 1 that lies near those of texts with the same words. */
function embed(text: string): number[] {
  // Each word adds 1 to a place found by its hash: "ab" gives 97 * 31 + 98 = 3105, and 3105 % 64 =
  // 33. Different words can share a place.
  const vector = Array.from({ length: DIMENSIONS }, () => 0);
  for (const word of text.toLowerCase().match(/[\p{L}\d]+/gu) ?? []) {
    let hash = 0;
    for (const char of word) hash = (hash * 31 + (char.codePointAt(0) ?? 0)) % 1_000_003;
    vector[hash % DIMENSIONS]! += 1;
  }
  // A text without words has length 0; dividing by 1 leaves zeros instead of NaN.
  const length = Math.hypot(...vector) || 1;
  return vector.map((value) => value / length);
}
