/*
 * Has the runtime download a model and turns its streamed answer into progress reports.
 * `pullModel` enters the pull in `activePulls`, where a later call or `cancelPull` finds it, and
 * `pull` then reads the answer as pieces, lines and reports. A pull succeeds when its last status
 * is `success` or the model is listed afterwards. A cancel or a long silence aborts the request,
 * and the reason for the abort then replaces whatever error the broken stream raised.
 */
import { canonicalOllamaTag } from '#shared/ai/model-names';
import { describeProviderError } from '#shared/ai/provider-failure';
import type { OllamaPullProgress } from '#shared/records/local-model';
import { linesOf } from '#shared/text/lines-of';
import { isRecord, parseJson } from '#shared/workflow/json-value';
import { describeNetworkFailure } from '#node/network/network-failure';

import { createLogger } from '../core/logger';
import { readResponseTextCapped } from '../http/read-response';
import { fetchInstalledModels } from './installed-models';
import { withoutSlashes } from '../providers/runtime/runtime-address';
import { requestRuntime, type RuntimeHeaders } from '../providers/runtime/runtime-request';
import { silenceLimit } from './silence-limit';

/**
 * This limits the silence between two pieces, not the whole download. The message in `pull` names
 * the 45 seconds in words, so change both together.
 */
const PULL_IDLE_TIMEOUT_MS = 45_000;
const MOST_ERROR_BYTES = 2000;
/**
 * Counted in string length, not bytes. A line of exactly this length still passes.
 */
const LONGEST_LINE = 100_000;

const log = createLogger('ollama-catalog');

interface ActivePull {
  readonly cancel: AbortController;
  readonly done: Promise<void>;
}
const activePulls = new Map<string, ActivePull>();

/**
 * Divides address and tag in a key. `cancelPull` searches for the divider plus the tag, so `tiny`
 * does not match a pull of `my-tiny`.
 */
const NUL = '\0';
const pullKey = (baseUrl: string, tag: string): string =>
  `${withoutSlashes(baseUrl).toLowerCase()}${NUL}${tag}`;

type ReportPull = (progress: OllamaPullProgress) => void;

/** Has a runtime install a model. A second pull of the same one joins the first. */
export function pullModel(
  tag: string,
  baseUrl: string,
  onProgress: ReportPull,
  headers: RuntimeHeaders,
): Promise<void> {
  const key = pullKey(baseUrl, tag);
  const running = activePulls.get(key);
  // The caller who joins shares the outcome, but its `onProgress` and `headers` go unused: reports
  // reach the first caller only.
  if (running) return running.done;
  const cancel = new AbortController();
  const done = pull(tag, baseUrl, onProgress, headers, cancel.signal).finally(() => {
    // After a cancel, a new pull may already hold this key, and the old one must not remove it
    // when it settles. `active` is assigned below, but this callback runs later, when it is set.
    if (activePulls.get(key) === active) activePulls.delete(key);
  });
  const active = { cancel, done };
  activePulls.set(key, active);
  return done;
}

/** Without an address, or when nothing is pulled there, the tag alone decides. */
export function cancelPull(tag: string, baseUrl?: string): boolean {
  const exact = baseUrl === undefined ? '' : pullKey(baseUrl, tag);
  // When the tag alone decides, the pull that was entered first is taken, since a Map keeps the
  // order of insertion.
  const key = activePulls.has(exact)
    ? exact
    : [...activePulls.keys()].find((each) => each.endsWith(NUL + tag));
  if (key === undefined) return false;
  // This error becomes the reason of the signal, and `pull` rejects with it.
  activePulls.get(key)?.cancel.abort(new Error(`The installation of ${tag} was cancelled.`));
  // The next pull of this model is a new one.
  activePulls.delete(key);
  return true;
}

async function pull(
  tag: string,
  baseUrl: string,
  onProgress: ReportPull,
  headers: RuntimeHeaders,
  cancelled: AbortSignal,
): Promise<void> {
  const silence = silenceLimit(
    PULL_IDLE_TIMEOUT_MS,
    `Ollama stopped responding while pulling "${tag}" (no data received for 45s). Check that Ollama can reach its model registry and try again.`,
  );
  const signal = AbortSignal.any([cancelled, silence.signal]);
  try {
    const response = await requestRuntime(baseUrl, '/api/pull', {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...headers },
      body: JSON.stringify({ name: tag, stream: true }),
      signal,
    });
    if (!response.ok) throw await refusalOf(response);
    let last = '';
    // `heard` runs for each piece of bytes, so a slow line that arrives in parts also counts as a
    // sign of life.
    for await (const line of linesOf(readPieces(response, silence.heard), withinLimit)) {
      const progress = readProgressLine(tag, line);
      if (!progress) continue;
      last = progress.status;
      onProgress(progress);
    }
    // What lies between here and the runtime may have ended the answer before its time.
    if (last !== 'success' && !(await hasModel(tag, baseUrl, headers))) throw brokenOff(tag);
  } catch (error) {
    // An abort also surfaces as a broken connection in `readPieces`. This throws the actual
    // reason, cancel or silence, and does nothing when neither signal has fired.
    signal.throwIfAborted();
    throw error;
  } finally {
    // A timer left running would keep the process alive for up to 45 seconds after the pull.
    silence.stop();
  }
}

/** What one line tells. It is skipped when nobody can read it, and fails when it tells of an error. */
function readProgressLine(tag: string, line: string): OllamaPullProgress | undefined {
  if (!line.trim()) return undefined;
  const progress = parseJson(line);
  if (!isRecord(progress)) {
    log.warn('Skipping malformed pull progress line', { tag });
    return undefined;
  }
  const { error, status, completed, total } = progress;
  if (error) throw new Error(String(error));
  // 50 of 200 gives 0.25 and so 25 percent. Missing numbers give NaN and a total of 0 gives NaN or
  // Infinity, which all end as `null`, as does a share of 0.
  const share = Number(completed) / Number(total);
  return {
    tag,
    status: typeof status === 'string' ? status : '',
    percent: share > 0 && share < Infinity ? Math.round(share * 100) : null,
  };
}

async function* readPieces(response: Response, heard: () => void): AsyncGenerator<string> {
  // One decoder serves the whole answer: with `stream` it holds back the bytes of a character that
  // is split between two pieces.
  const decoder = new TextDecoder();
  try {
    for await (const bytes of response.body ?? []) {
      heard();
      yield decoder.decode(bytes, { stream: true });
    }
  } catch (error) {
    const { reason } = describeNetworkFailure(error);
    throw new Error(
      `The connection to Ollama broke during the download — ${reason}. Install the model again: Ollama goes on where it stopped.`,
      { cause: error },
    );
  }
}

function withinLimit(line: string): string {
  if (line.length <= LONGEST_LINE) return line;
  throw new Error('What answers at the address of Ollama is not Ollama. Check the Base URL.');
}

async function refusalOf(response: Response): Promise<Error> {
  // A long error page is cut, not refused, so its beginning still reaches the message.
  const { text } = await readResponseTextCapped(response, MOST_ERROR_BYTES, {
    onOverflow: 'truncate',
  });
  return new Error(describeProviderError('Ollama', { status: response.status, body: text }));
}

async function hasModel(tag: string, baseUrl: string, headers: RuntimeHeaders): Promise<boolean> {
  const installed = await fetchInstalledModels(baseUrl, headers);
  // Both sides are brought to the same form, as the runtime may list a model under a longer name
  // than the one asked for.
  return installed.some(({ name }) => canonicalOllamaTag(name) === canonicalOllamaTag(tag));
}

const brokenOff = (tag: string): Error =>
  new Error(
    `Ollama ended the download of ${tag} before it was complete. Install the model again: Ollama goes on where it stopped.`,
  );
