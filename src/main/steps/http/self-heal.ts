/*
 * Asks a model to correct a JSON body that an API refused, and returns either the new body or the
 * reason why there is none. Inside, each obstacle is thrown as an error, and the outermost
 * function turns it into that reason. Secrets are replaced before anything is described to the
 * model and put back only into its correction. The checks on format, length and numbers come
 * first, so a body that cannot be repaired costs no model call.
 */
import { messageOf } from '#shared/errors';
import { extractJson } from '#shared/text/extract-json';
import { startOf } from '#shared/text/start-of';
import { isRecord, parseExactJson, parseJson } from '#shared/workflow/json-value';

import type { AiGateway } from '../../providers/gateway/ai-gateway';
import { concealSecrets } from './concealed-body';

/**
 * Other refusals, such as a 409, are not taken as a sign that the body has the wrong form.
 */
const HEALABLE_STATUSES = [400, 422];
const HEALABLE_METHODS = ['POST', 'PUT', 'PATCH'];
/**
 * Applies twice, with different effects: a longer request body is not repaired at all, while a
 * longer error text is only shortened.
 */
const MAX_LENGTH = 4000;
const MAX_EXPLANATION = 300;
const DEFAULT_EXPLANATION = 'Adjusted the request body to match the API’s current schema.';

/**
 * The keys named here are the ones `repair` reads from the reply, so the two must change together.
 */
const INSTRUCTION =
  'You repair broken automation HTTP requests. An API rejected a request body with a 4xx error, usually because the API schema changed (renamed, moved, added, or removed fields). Given the failed request body and the API error response, return corrected JSON. You may ONLY change the request body to match what the error indicates the API now expects — preserve the caller’s intent and every value that is still valid; never invent credentials, IDs, or data you were not given. Respond with ONLY a JSON object of the form {"changed": boolean, "body": <corrected request body as JSON>, "explanation": "<one sentence>"}. Set "changed" to false (and omit "body") if you cannot deduce a safe, confident correction.';

/** A request whose body the API refused. */
export interface RejectedRequest {
  readonly method: string;
  /** Without its secrets. */
  readonly url: string;
  readonly bodyFormat: string;
  readonly requestBody: string;
  readonly status: number;
  readonly statusText: string;
  /**
   * As the API sent it. `describe` hides the secrets in it and shortens it.
   */
  readonly errorBody: string;
  /** Values that no model may see. */
  readonly secrets: readonly string[];
}

/**
 * `healed` tells the two forms apart, so a new body can be read only after it was checked.
 */
export type RepairOutcome =
  | { readonly healed: true; readonly newBody: string; readonly explanation: string }
  | { readonly healed: false; readonly reason: string };

/** Whether another body might be accepted. */
export function isHealableFailure(
  method: string,
  status: number,
  bodyFormat: string,
  requestBody: string,
): boolean {
  return (
    HEALABLE_STATUSES.includes(status) &&
    HEALABLE_METHODS.includes(method.toUpperCase()) &&
    bodyFormat.trim().toLowerCase() === 'json' &&
    parseJson(requestBody) !== undefined
  );
}

/** Has a model correct a body that an API refused. Never fails: what cannot be repaired says why. */
export async function attemptSelfHeal(
  gateway: Pick<AiGateway, 'chat'>,
  request: RejectedRequest,
): Promise<RepairOutcome> {
  try {
    // The `await` is needed: without it, a rejected promise would leave the function without
    // passing through the catch.
    return await repair(gateway, request);
  } catch (error) {
    return { healed: false, reason: messageOf(error) };
  }
}

async function repair(
  gateway: Pick<AiGateway, 'chat'>,
  request: RejectedRequest,
): Promise<RepairOutcome> {
  const { method, status, bodyFormat, requestBody, secrets } = request;
  if (!isHealableFailure(method, status, bodyFormat, requestBody)) {
    throw new Error('not a JSON-body 4xx schema failure');
  }
  // The answer replaces the whole body, so the model has to see all of it.
  if (requestBody.length > MAX_LENGTH) {
    throw new Error(`the request body is longer than ${MAX_LENGTH} characters`);
  }
  const original: unknown = JSON.parse(requestBody);
  // Plain parsing rounds large numbers: 1234567890123456789 becomes 1234567890123456800. If the
  // exact reading gives another text, the body is left alone, because sending it back would change
  // such a value.
  if (JSON.stringify(parseExactJson(requestBody)) !== JSON.stringify(original)) {
    throw new Error('the request body holds numbers that would lose digits');
  }
  // `concealed` goes to the model, `hide` does the same for plain text, and `reveal` undoes it in
  // the correction.
  const { concealed, hide, reveal } = concealSecrets(original, secrets);

  const reply = await gateway
    .chat([
      { role: 'system', content: INSTRUCTION },
      { role: 'user', content: describe(request, JSON.stringify(concealed), hide) },
    ])
    .catch((error: unknown) => {
      // The prefix sets a failed call apart from a reply that could not be used.
      throw new Error(`AI call failed: ${messageOf(error)}`);
    });
  const { changed, body, explanation } = readCorrection(reply);
  // A reply without `changed` still counts if it has a body. Null and a missing body are both
  // taken as no correction.
  if (changed === false || body == null) throw new Error('AI reported no safe correction');
  // An array gets through here, since a request body may be a list.
  if (typeof body !== 'object') throw new Error('AI correction was not a JSON object');
  const newBody = JSON.stringify(reveal(body));
  // Compared after the secrets are back, as the placeholders would otherwise look like a change.
  // Key order counts: the same fields in another order are taken as a new body.
  if (newBody === JSON.stringify(original)) {
    throw new Error('AI correction was identical to the original body');
  }
  // The model may leave the explanation out or send something other than text. The default then
  // takes its place.
  const told = typeof explanation === 'string' ? explanation.trim() : '';
  return {
    healed: true,
    newBody,
    explanation: told.slice(0, MAX_EXPLANATION) || DEFAULT_EXPLANATION,
  };
}

function describe(
  { method, url, status, statusText, errorBody }: RejectedRequest,
  body: string,
  hide: (text: string) => string,
): string {
  // Secrets are hidden before the text is cut. The other way round, a secret split by the cut
  // would no longer be recognised, and its first part would be shown.
  return [
    `HTTP ${method} ${url}`,
    `Failed with: ${status} ${statusText}`,
    '',
    'API error response:',
    cut(hide(errorBody)),
    '',
    'Current request body (JSON):',
    body,
  ].join('\n');
}

function cut(text: string): string {
  // A text of 4100 characters gives 100 here, which is the number named in the note at its end.
  const rest = text.length - MAX_LENGTH;
  return rest > 0 ? `${startOf(text, MAX_LENGTH)}… [truncated ${rest} chars]` : text;
}

function readCorrection(reply: string): Readonly<Record<string, unknown>> {
  let answer: unknown;
  try {
    answer = extractJson(reply);
  } catch {
    throw new Error('AI did not return parseable JSON');
  }
  // Valid JSON that is no object, such as a list, becomes an empty record, which `repair` then
  // reports as no safe correction.
  return isRecord(answer) ? answer : {};
}
