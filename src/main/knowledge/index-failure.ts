import { isConnectivityError, isWorkerTimeoutError } from '#shared/ai/failure-class';
import { messageOf } from '#shared/errors';

/** What to tell the user for a failure whose message fits all of the patterns. The first row wins. */
const SENTENCES: readonly (readonly [patterns: readonly RegExp[], sentence: string | null])[] = [
  // These were written for the user.
  [[/unavailable on this machine|\bchoose .+ model and retry\.$/i], null],
  [
    [/does not support embeddings|cannot embed through|\/embeddings endpoint/i],
    'This Agent does not expose a supported embeddings API. Use Ollama Native or an OpenAI-compatible /embeddings endpoint, then retry.',
  ],
  [
    [/embedding/i, /ollama/i, /timed out|timeout/i],
    'The local embedding model took too long to load or respond. Keep Ollama running and retry; the first index can take longer while the model loads.',
  ],
  [
    [/embedding/i, /ollama/i],
    'Orvane could not generate embeddings with the selected local Ollama model. Verify that Ollama is running and the model is installed, then retry.',
  ],
  [
    [/embedding/i, /401|403|unauthori|forbidden|api key/i],
    'The remote embedding Agent rejected authentication. Check its API key and access permissions, then retry.',
  ],
  [
    [/embedding/i, /timed out|timeout|fetch failed|enotfound|econn|network/i],
    'Orvane could not reach the remote embedding Agent. Test its connection, URL, VPN or firewall access, then retry.',
  ],
  [
    [/embedding/i],
    'The remote embedding Agent could not index this document. Verify the selected model name and its /embeddings support, then retry.',
  ],
];

const UNKNOWN =
  'Indexing failed. Retry indexing, or edit the knowledge item if its content is unusable.';

/** Whether the embedding model gave no answer at all, which may pass without the user's doing. */
export function isModelSilent(error: unknown): boolean {
  const message = messageOf(error);
  const isSilence = isConnectivityError(message) || isWorkerTimeoutError(message);
  return isSilence && /^embedding request failed/i.test(message);
}

/** Why an index build failed and what to do, without the details that only the log needs. */
export function userSafeFailure(error: unknown): string {
  const message = messageOf(error);
  const row = SENTENCES.find(([patterns]) => patterns.every((pattern) => pattern.test(message)));
  return row ? (row[1] ?? message) : UNKNOWN;
}
