/*
 * Turns endpoints of unknown shape into stored records, and connectors into text that can be
 * compared. Bad values do not throw here: each field falls back to a default or is left out.
 * connectorStructure runs its input through the same normalizing steps, so a change to a default
 * or a trimming rule also changes which connectors count as equal.
 */
import {
  API_BODY_FORMATS,
  API_METHODS,
  API_VALUE_TYPES,
  type ApiEndpoint,
  type ApiMethod,
  type ApiParameter,
  type ApiValueType,
} from '#shared/records/api-endpoint';
import type { ApiIntegration } from '#shared/records/integration';
import { isRecord, plainText, recordOf } from '#shared/workflow/json-value';

import { normalizePagination } from './pagination-settings';
import { type ApiParameterLocation, isApiParameterStyleForLocation } from './parameter-styles';

/** Endpoints as they are stored, whoever wrote them. What no field has is dropped. */
export function normalizeEndpoints(endpoints: readonly unknown[]): ApiEndpoint[] {
  // One endpoint comes out for each that goes in, in the same order. A missing id is made from the
  // position, so the first becomes "endpoint-1", and moving it would change that id.
  return endpoints.map((given, index) => {
    const endpoint = recordOf(given);
    const { method, path, responseShape } = endpoint;
    const bodyDescription = trimmed(endpoint.bodyDescription);
    const bodyType = valueTypeOf(endpoint.bodyType);
    const bodyFormat = API_BODY_FORMATS.find((format) => format === endpoint.bodyFormat);
    const pagination = normalizePagination(endpoint.pagination);
    // The fallback name uses the method and path as written, not as normalized: "post" and "users
    // " give "post users ". Optional fields are spread in when they have a value, so an absent one
    // leaves no key behind.
    return {
      id: trimmed(endpoint.id) || `endpoint-${index + 1}`,
      name: trimmed(endpoint.name) || `${plainText(method) || 'GET'} ${plainText(path) || '/'}`,
      method: apiMethodOf(method) ?? 'GET',
      path: endpointPath(plainText(path)),
      description: trimmed(endpoint.description),
      headers: normalizePairs(endpoint.headers, 'header'),
      params: normalizePairs(endpoint.params, 'query'),
      pathParameters: normalizePairs(endpoint.pathParameters, 'path'),
      cookies: normalizePairs(endpoint.cookies, 'cookie'),
      bodyTemplate: plainText(endpoint.bodyTemplate),
      bodyRequired: endpoint.bodyRequired === true,
      ...(bodyType && { bodyType }),
      ...(bodyDescription && { bodyDescription }),
      ...(bodyFormat && { bodyFormat }),
      responseShape: typeof responseShape === 'string' ? responseShape : null,
      ...(pagination && { pagination }),
    };
  });
}

const trimmed = (value: unknown) => plainText(value).trim();

/**
 * Case does not matter but spaces do: "post" gives "POST", " post" gives undefined.
 */
export function apiMethodOf(value: unknown): ApiMethod | undefined {
  const name = plainText(value).toUpperCase();
  return API_METHODS.find((method) => method === name);
}

/**
 * Needs an exact match, and returns the list's own entry so that the result has the narrow type.
 */
export const valueTypeOf = (value: unknown): ApiValueType | undefined =>
  API_VALUE_TYPES.find((type) => type === value);

/** Below the base address, or a whole address. */
export function endpointPath(written: string): string {
  // "users " becomes "/users" and an empty path becomes "/". A whole http or https address stays
  // as it is.
  const path = written.trim();
  return /^(?:\/|https?:\/\/)/.test(path) ? path : `/${path}`;
}

/**
 * Pairs without a key are dropped, and so are entries that are no records. Duplicate keys and
 * their order are kept. The key is trimmed but the value is not, since spaces in it may matter.
 */
export function normalizePairs(value: unknown, location: ApiParameterLocation): ApiParameter[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((given: unknown) => {
    const pair = isRecord(given) ? given : {};
    const key = trimmed(pair.key);
    if (!key) return [];
    // The location decides whether a style is kept: "label" holds for a path but not for a header.
    const { style, explode } = pair;
    const valueType = valueTypeOf(pair.valueType);
    const description = trimmed(pair.description);
    return {
      key,
      value: plainText(pair.value),
      ...(pair.required === true && { required: true }),
      ...(valueType && { valueType }),
      ...(isApiParameterStyleForLocation(style, location) && { style }),
      ...(typeof explode === 'boolean' && { explode }),
      ...(pair.allowReserved === true && { allowReserved: true }),
      ...(description && { description }),
    };
  });
}

type Structured = Pick<ApiIntegration, 'name' | 'baseUrl' | 'authType'> & {
  readonly endpoints: readonly unknown[];
};

/**
 * What makes a connector what it is, as text to compare: a publisher may have locked it. The order of
 * fields does not count, nor what `normalizeEndpoints` evens out.
 */
export function connectorStructure(source: Structured, headers: readonly unknown[]): string {
  const { name, baseUrl, authType } = source;
  // With basic sign-in the Authorization header is left out, whatever its case, so a changed login
  // does not make another connector. With other types it counts.
  const isKept = ({ key }: ApiParameter) =>
    authType !== 'basic' || key.trim().toLowerCase() !== 'authorization';
  // Fields are sorted because JSON.stringify writes them in the order they were added. Undefined
  // values are removed first, as inside these pairs they would be written as null. The order of
  // headers and endpoints still counts.
  return JSON.stringify({
    name: name.trim(),
    baseUrl: baseUrl.trim().replace(/\/+$/, ''),
    authType,
    headers: normalizePairs(headers, 'header').filter(isKept),
    endpoints: normalizeEndpoints(source.endpoints).map((endpoint) =>
      Object.entries({ ...endpoint, headers: endpoint.headers?.filter(isKept) })
        .filter(([, value]) => value !== undefined)
        .toSorted(([one], [other]) => (one < other ? -1 : 1)),
    ),
  });
}
