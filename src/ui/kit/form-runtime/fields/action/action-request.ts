import type { z } from 'zod';

import type { httpActionPairSchema, httpActionSchema } from '#shared/forms/field';
import { type FormValues, valueAtPath, valueOfKey } from '#shared/forms/form-values';
import type { HttpActionRequest, HttpActionResult } from '#shared/records/http-action';
import { renderedText } from '#shared/templates/rendered-text';
import {
  type ValuePlace,
  fillValues,
  inAddress,
  inFormFields,
  inJson,
  isPathSegment,
  looksLikeJson,
  notingMissing,
} from '#shared/templates/value-places';
import { recordOf } from '#shared/workflow/json-value';

export type HttpAction = z.infer<typeof httpActionSchema>;
type Pair = z.infer<typeof httpActionPairSchema>;

/** The request with the values of the form in it. */
export function actionRequest(action: HttpAction, scope: FormValues): HttpActionRequest {
  const { method, url, headers, params, body } = action;
  const fill = (text: string, place: ValuePlace) =>
    fillValues(text, place, (path) => readPath(scope, path));
  // The request itself encodes parameters, and refuses what no header can hold.
  const fillPairs = (pairs: readonly Pair[] = []) =>
    Object.fromEntries(
      pairs
        .map(({ key, value }) => [fill(key, asItIs).trim(), fill(value, asItIs)] as const)
        .filter(([key]) => key !== ''),
    );
  const filledHeaders = fillPairs(headers);
  const place = notingMissing(inAddress());
  const address = fill(url, place);
  // Without a whole part of its path, it would be the address of something else.
  const lost = place.missing.find((value) => isPathSegment(address, value));
  if (lost) throw new Error(`Fill in "${lost.expression}" first: this request needs it.`);
  return {
    method,
    url: address.trim(),
    headers: filledHeaders,
    params: fillPairs(params),
    ...(body && { body: fill(body, bodyPlace(body, filledHeaders)) }),
  };
}

const asItIs: ValuePlace = { text: (written) => written, value: renderedText };

function bodyPlace(body: string, headers: Readonly<Record<string, string>>): ValuePlace {
  const [, type = ''] =
    Object.entries(headers).find(([name]) => name.toLowerCase() === 'content-type') ?? [];
  if (/\bjson\b/i.test(type) || looksLikeJson(body)) return inJson();
  return /x-www-form-urlencoded/i.test(type) ? inFormFields() : asItIs;
}

/** What the answer says for other fields, by their keys. */
export function valuesOfAnswer(action: HttpAction, answer: HttpActionResult): FormValues {
  const found = (action.responseBindings ?? [])
    .map(({ path, targetKey }) => [targetKey.trim(), path.trim()] as const)
    .filter(([key, path]) => key !== '' && path !== '')
    .map(([key, path]) => [key, readPath(answer.json ?? answer, path)] as const)
    .filter(([, value]) => value !== undefined);
  return Object.fromEntries(found);
}

/** Paths may begin with "$", which is the value itself. */
export function readPath(value: unknown, path: string): unknown {
  const inner = path.replace(/^\$\.?/, '');
  if (inner === '') return value;
  // A key may have dots itself.
  return valueOfKey(recordOf(value), inner) ?? valueAtPath(value, inner);
}
