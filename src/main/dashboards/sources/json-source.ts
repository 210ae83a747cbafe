/*
 * Gets JSON text for a widget by a request, from a file, or from the widget itself, after filling
 * in the templates. `textOf` picks the origin, and each place a value can go to, be it address,
 * header, file path or JSON, has its own way of writing it. Nothing is parsed here: the text
 * travels with the message to show should it turn out invalid. File reads and requests that may
 * change something pass `assertAllowed` first.
 */
import { readFile, stat } from 'node:fs/promises';

import { withinTime } from '#node/within-time';
import type { WidgetDataSource } from '#shared/dashboards/definition';
import { valueText } from '#shared/dashboards/record-value';
import { inAddress, inJson } from '#shared/templates/value-places';

import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import { megabytes, readResponseTextCapped } from '../../http/read-response';
import { redactUrlForLog } from '../../http/redact-url';
import { assertWanted } from '../queries/query-cancelled';
import { assertAllowed } from './marketplace-widgets';
import type { SourceAnswer, SourceContext } from './source-answer';
import { assertMethodReads, isHarmlessMethod } from './request-methods';
import { sharedRequest } from './shared-request';
import {
  inFilePath,
  inHeader,
  resolveTemplateVariables,
  type TemplateParameters,
} from './template-values';

/**
 * Holds for responses and files alike; exactly this size still passes for a file.
 */
const MAX_BYTES = 25 * 1024 * 1024;
const TIMEOUT_MS = 30_000;

/**
 * `readJson` spreads this into its answer, so the names of the fields are part of what it returns.
 */
interface JsonText {
  readonly json: string;
  /** What to say when it is none. */
  readonly invalid: string;
}

/** Reads JSON from an address, from a file, or as it stands in the widget. */
export async function readJson(
  source: WidgetDataSource,
  context: SourceContext,
): Promise<SourceAnswer> {
  const { jsonPath, sheetColumns, recordShape } = source;
  const text = await textOf(source, context);
  return { data: { kind: 'json', ...text, shaping: { jsonPath, sheetColumns, recordShape } } };
}

async function textOf(source: WidgetDataSource, context: SourceContext): Promise<JsonText> {
  const { requestUrl = '', filePath = '', rawJson = '', parameters } = source;
  // A mode that is set wins; otherwise an address goes before a file, and a file before raw text.
  // When the chosen mode lacks its address or path, the raw text is used if there is some.
  const mode = source.jsonMode ?? ((requestUrl && 'url') || (filePath && 'file') || 'raw');
  // A filter wins over a parameter of the same name.
  const values = { ...parameters, ...context.filterValues };
  if (mode === 'url' && requestUrl) return fetchText(source, values, context);
  if (mode === 'file' && filePath) {
    assertAllowed(source, context, `read the file “${filePath.trim()}”`);
    return readText(resolveTemplateVariables(filePath.trim(), values, inFilePath));
  }
  if (rawJson) {
    return {
      json: resolveTemplateVariables(rawJson.trim(), values, inJson()),
      invalid: "The JSON in this widget's data source is not valid.",
    };
  }
  throw new Error('JSON data source requires a valid URL, file path, or raw JSON text.');
}

async function fetchText(
  source: WidgetDataSource,
  values: TemplateParameters,
  context: SourceContext,
): Promise<JsonText> {
  const { requestUrl = '', requestMethod = 'GET', requestHeaders } = source;
  const { signal, isProbe = false } = context;
  const method = requestMethod.toUpperCase();
  assertMethodReads(method);
  // Values are guessed only for a probe whose method changes nothing; a POST is sent without
  // guesses.
  const url = addressOf(requestUrl.trim(), values, isProbe && isHarmlessMethod(method));
  if (!isHarmlessMethod(method)) {
    const address = redactUrlForLog(url);
    assertAllowed(source, context, `send a ${method} request to “${address}” at each refresh`);
  }
  // The default `Accept` applies only when the widget has no headers set; otherwise its own stand
  // alone.
  const headers = Object.fromEntries(
    Object.entries(requestHeaders ?? { Accept: 'application/json' }).map(([name, value]) => [
      name,
      resolveTemplateVariables(valueText(value), values, inHeader),
    ]),
  );
  // Only GET requests are shared. The headers are in the key, so requests with different ones stay
  // apart, and a shared load gets no signal, since it belongs to all who wait. Other methods are
  // sent once for each asker, whose signal can end them.
  const load = (ending?: AbortSignal) => loadText(url, { method, headers }, ending);
  const json =
    method === 'GET'
      ? await sharedRequest(`json:${url}:${JSON.stringify(headers)}`, () => load())
      : await load(signal);
  assertWanted(signal);
  return { json, invalid: `Response from "${redactUrlForLog(url)}" is not valid JSON.` };
}

/** Fills in `{{ name }}`, the path's `/:name`, and `{name}`. Without a value, the last two stay. */
function addressOf(written: string, values: TemplateParameters, guess: boolean): string {
  // Double braces go first. Otherwise the last pattern below would match inside `{{id}}` and leave
  // "{5}" for the value 5.
  const address = resolveTemplateVariables(written, values, inAddress(), guess);
  const encodedValue = (name: string): string | undefined => {
    const value = Object.hasOwn(values, name) ? valueText(values[name]) : guess ? '1' : undefined;
    // `encodeURIComponent` leaves dots as they are, and URL parsing takes them as steps: with ".."
    // for the id, "/users/:id/posts" would become "/posts".
    if (value !== undefined && /^\.\.?$/.test(value)) {
      throw new Error(`A value in the path of an address may not be "${value}".`);
    }
    return value && encodeURIComponent(value);
  };
  // An empty value is put in as it is, so "/users/:id" becomes "/users/"; only `undefined` keeps
  // the placeholder. The colon has to follow a slash, which leaves a port such as ":8080" alone.
  // Encoding also turns braces into "%7B" and "%7D", so a value from the first pass adds no
  // placeholder for the second.
  return address
    .replace(
      /\/:([A-Za-z_]\w*)(?=[/?#]|$)/g,
      (place, name: string) => `/${encodedValue(name) ?? place.slice(1)}`,
    )
    .replace(/\{(\w+)\}/g, (place, name: string) => encodedValue(name) ?? place);
}

async function loadText(
  address: string,
  request: RequestInit,
  signal: AbortSignal | undefined,
): Promise<string> {
  const url = URL.parse(address);
  if (!url) throw new Error(`Dashboard data URL is not a valid absolute URL: ${address}`);
  const shown = redactUrlForLog(url);
  const timeoutMessage = `"${shown}" did not answer within ${TIMEOUT_MS / 1000} seconds.`;
  return withinTime({ ms: TIMEOUT_MS, timeoutMessage, signal }, async (ending) => {
    const response = await fetchWithValidatedRedirects(
      url,
      { ...request, signal: ending },
      { label: 'Dashboard data URL' },
    );
    if (!response.ok) {
      // An unread body can hold on to its connection. If cancelling it fails, that is ignored, so
      // that the HTTP error is what gets reported.
      await response.body?.cancel().catch(() => {});
      const { status, statusText } = response;
      throw new Error(`HTTP Error ${status}: ${statusText} while fetching JSON from "${shown}"`);
    }
    // Cut JSON would not parse, so a response that is too long fails instead of being shortened.
    const { text } = await readResponseTextCapped(response, MAX_BYTES, { onOverflow: 'throw' });
    return text;
  });
}

async function readText(path: string): Promise<JsonText> {
  // A path that cannot be looked up and one that is a folder end in the same message.
  const found = await stat(path).catch(() => undefined);
  if (!found?.isFile()) throw new Error(`JSON file does not exist at "${path}"`);
  // The size is checked before reading, so that a huge file is not loaded into memory first.
  if (found.size > MAX_BYTES) {
    throw new Error(
      `The JSON file "${path}" is too large (${megabytes(found.size)} MB); the limit is ${megabytes(MAX_BYTES)} MB.`,
    );
  }
  const json = await readFile(path, 'utf8');
  return { json, invalid: `The file "${path}" is not valid JSON.` };
}
