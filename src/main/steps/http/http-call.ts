/*
 * Turns the settings of an HTTP step into a request that is ready to send, without sending it.
 * buildHttpCall resolves the settings, checks address and policy, then fills in the query, the
 * headers and the body in that order. Where the step and a credential name the same header, the
 * step's own value stays. Bodies are filled according to their format, so the content type has to
 * be known before the body is read. Settings that cannot work mostly end in a NonRetryableError,
 * since another try would meet the same settings.
 */
import { messageOf, NonRetryableError } from '#shared/errors';
import { oneOf } from '#shared/one-of';
import type { ApiPagination } from '#shared/records/api-endpoint';
import type { WorkflowStep } from '#shared/workflow/definition';
import { inFormFields, looksLikeJson } from '#shared/templates/value-places';
import { isRecord, parseExactJson, plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { assertSafeDestinationUrl } from '#node/network/destination-guard';
import { sendableHeaders } from '#node/network/outbound-fetch';

import { assertSameOriginAsBase } from '../../http/connector-address';
import { basicCredential, bearerCredential, type RequestCredential } from '../../http/credentials';
import { applyInitialPagination, normalizeRuntimePagination } from '../../http/pagination';
import { appendQueryPair, setQueryParameter } from '../../http/query-pairs';
import { policyService } from '../../policy/policy-service';
import { normaliseMethod } from '../support/http-method';
import { StepInputs } from '../../step-kit/step-inputs';
import { resolveHttpInputs } from './http-source';

/** How messages about the address begin. */
export const URL_LABEL = 'HTTP request URL';

/** The methods that only read. */
export const BODILESS = ['GET', 'HEAD', 'OPTIONS'];

/**
 * The content type that goes with a format when the step sets none. "text" has none, so such a
 * body gets no default header here.
 */
const CONTENT_TYPES = {
  json: 'application/json',
  form: 'application/x-www-form-urlencoded',
  text: undefined,
};

/** A request, ready to be sent. */
export interface HttpCall {
  readonly method: string;
  /**
   * Complete with parameters, credential and first page. Its query can hold a secret, so it must
   * not reach a log as it is.
   */
  readonly url: URL;
  readonly headers: Headers;
  /**
   * Undefined for a method in BODILESS and for a body of nothing but white space.
   */
  readonly body: string | undefined;
  readonly bodyFormat: keyof typeof CONTENT_TYPES;
  /**
   * Set for GET alone, because buildHttpCall refuses it with another method.
   */
  readonly pagination: ApiPagination | undefined;
  /**
   * Takes a real boolean: the text "true" in the settings leaves certificate checks on.
   */
  readonly allowInsecureTls: boolean;
  /** Its headers are for the address of a connector only. */
  readonly isForConnector: boolean;
  /** Gets the connector another token after a refusal; false where there is none to be had. */
  readonly renewSignIn: (() => Promise<boolean>) | undefined;
  /** Headers and query parameters that carry the credential, whatever they are called. */
  readonly secretNames: readonly string[];
  /** What they carry. */
  readonly credentials: readonly string[];
}

/**
 * Has no request of its own to send, but resolving the inputs is asynchronous. The checks of
 * origin and policy come before the credential is put into the address.
 */
export async function buildHttpCall(step: WorkflowStep, context: StepContext): Promise<HttpCall> {
  const { inputs: described, connector } = await resolveHttpInputs(step, context);
  const inputs = new StepInputs(described, context);
  const method = normaliseMethod(described.method);
  // Without its filter, a deletion takes all.
  const isDeletion = method === 'DELETE';
  if (isDeletion) inputs.assertPairsHaveValues('params');
  // The same flag makes an empty value in the address a failure, so a deletion at /items/{{
  // input.params.id }} without an id does not go to /items/.
  const url = readUrl(inputs.address('url', isDeletion));
  if (connector) assertSameOriginAsBase(connector.baseUrl, url, "This step's URL");
  if (!BODILESS.includes(method)) {
    const { id: taskId, workflowId } = context.task;
    policyService.assert({
      action: 'workflow.step.destructive',
      context: { stepType: step.type, stepName: `${step.name} (${method})`, taskId, workflowId },
    });
  }

  const credential = mergedCredential(connector?.credential, ownCredential(inputs));
  // Names already written by this step. The first pair of a name is set and later ones are
  // appended, so status=open and status=pending both arrive as ?status=open&status=pending.
  const given = new Set<string>();
  for (const [name, value] of inputs.pairs('params')) {
    if (given.has(name)) appendQueryPair(url, name, value);
    else setQueryParameter(url, name, value);
    given.add(name);
  }
  // Runs after the step's own parameters, unlike the credential's headers, which give way to what
  // the step set.
  for (const [name, value] of credential.query) setQueryParameter(url, name, value);
  // With a connector its pagination counts, even when it has none; the step's own setting is then
  // not read.
  const pagination = connector
    ? connector.pagination
    : normalizeRuntimePagination(described.pagination);
  if (pagination) {
    if (method !== 'GET')
      throw new NonRetryableError('HTTP pagination is supported only for GET requests.');
    // Works on the finished query, so it has to stay below the loops that write parameters.
    applyInitialPagination(url, pagination);
  }

  // Header names do not depend on letter case, so they are kept in lower case. Of two pairs with
  // the same name the later one stays.
  const headers = new Map(
    inputs.pairs('headers').map(([name, value]) => [name.toLowerCase(), value]),
  );
  // A header that the step sets itself wins.
  const setDefault = (name: string, value: string) => {
    if (!headers.has(name.toLowerCase())) headers.set(name.toLowerCase(), value);
  };
  // The connector's headers come first in the merged list, and setDefault keeps what is there. The
  // order of precedence is thus the step's own header, the connector's, then that of the step's
  // authType.
  for (const [name, value] of credential.headers) setDefault(name, value);

  const format = oneOf(
    inputs.text('bodyFormat').toLowerCase(),
    ['json', 'form', 'text'] as const,
    'json',
  );
  // "json" is also the format of steps that never chose one, and say with a header what they send.
  const isForm = format === 'json' && FORM_TYPE.test(headers.get('content-type') ?? '');
  // A step without bodyFormat but with the header "application/x-www-form-urlencoded;
  // charset=utf-8" counts as a form. An explicit "text" is left alone.
  const bodyFormat = isForm ? 'form' : format;
  const body = BODILESS.includes(method)
    ? ''
    : filledBody(inputs, bodyFormat, headers.get('content-type') ?? CONTENT_TYPES.json);
  // A blank body is not sent, and no content type is added for it either.
  const hasBody = body.trim() !== '';
  const contentType = CONTENT_TYPES[bodyFormat];
  // Both places a credential can be in are collected. Names end up in lower case for comparison,
  // and values lose their scheme, so "Bearer abc" is remembered as "abc" and can be recognised
  // without it.
  const secrets = [...credential.headers, ...credential.query];
  if (hasBody && contentType) setDefault('content-type', contentType);
  return {
    method,
    url,
    headers: sendableHeaders([...headers]),
    body: hasBody ? body : undefined,
    bodyFormat,
    pagination,
    allowInsecureTls: described.allowInsecureTls === true,
    isForConnector: connector !== undefined,
    renewSignIn: connector?.renewSignIn,
    secretNames: secrets.map(([name]) => name.toLowerCase()),
    credentials: secrets.map(([, value]) => value.replace(/^(?:Bearer|Basic) /i, '')),
  };
}

function readUrl(text: string): URL {
  if (!text) throw new NonRetryableError(`${URL_LABEL} is required.`);
  // Gives null instead of throwing. "example.com/a" fails here for want of a scheme, while
  // "localhost:8080" parses with the protocol "localhost:" and fails at the next check.
  const url = URL.parse(text);
  if (!url) {
    throw new NonRetryableError(
      `${URL_LABEL} is not a whole address. It begins with http:// or https://.`,
    );
  }
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new NonRetryableError(
      `${URL_LABEL} must use http or https protocol, got: ${url.protocol}`,
    );
  }
  assertSafeDestinationUrl(url, URL_LABEL);
  return url;
}

/** The credential that the step itself describes. */
function ownCredential(inputs: StepInputs): RequestCredential {
  // Without a token, "bearer" and "api-key" add no credential at all rather than an empty header.
  const token = inputs.text('authToken');
  switch (inputs.text('authType').toLowerCase()) {
    case 'bearer':
      return token ? bearerCredential(token) : {};
    case 'api-key':
      return token ? { headers: [[inputs.text('authHeader') || 'x-api-key', token]] } : {};
    case 'basic':
      return basicCredential(inputs.text('authUser'), inputs.text('authPass'));
    default:
      return {};
  }
}

function mergedCredential(...credentials: readonly (RequestCredential | undefined)[]) {
  return {
    headers: credentials.flatMap((credential) => credential?.headers ?? []),
    query: credentials.flatMap((credential) => credential?.query ?? []),
  };
}

/** The body as its format needs it, so that no value can add a field to it. */
function filledBody(inputs: StepInputs, format: HttpCall['bodyFormat'], contentType: string) {
  // Read before any value is filled in, so the choice between JSON and form fields depends on what
  // the step's author wrote and not on the data.
  const written = inputs.written('body');
  if (format === 'form') {
    return looksLikeJson(written)
      ? formBody(validJson(inputs.jsonText('body')))
      : formBody(inputs.placed('body', inFormFields()));
  }
  // A "json" step that names another type, such as text/xml, lands here too and is not checked as
  // JSON.
  if (format === 'text' || !JSON_TYPE.test(contentType)) return inputs.rendered('body');
  // An empty body skips the check, because JSON.parse fails on an empty text.
  return written && validJson(inputs.jsonText('body'));
}

const FORM_TYPE = /^\s*application\/x-www-form-urlencoded\b/i;
const JSON_TYPE = /^\s*application\/(?:[\w.+-]+\+)?json\b/i;

function validJson(text: string): string {
  try {
    // Parsed for the check alone. The text is sent as written, so long numbers keep their digits
    // and spacing stays.
    JSON.parse(text);
    return text;
  } catch (error) {
    throw new NonRetryableError(
      `The body of this request is no valid JSON, so nothing was sent: ${messageOf(error)}. Correct it, or choose the format "text".`,
    );
  }
}

/** The fields of a JSON object as a form; any other text stays as it is. */
function formBody(text: string): string {
  // A single value that is a whole JSON object becomes fields as well: {"a":1,"b":null} is sent as
  // a=1&b=.
  const fields = parseExactJson(text);
  if (!isRecord(fields)) return text;
  const form = new URLSearchParams();
  for (const [name, value] of Object.entries(fields)) form.append(name, plainText(value));
  return form.toString();
}
