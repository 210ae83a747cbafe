import { NonRetryableError } from '#shared/errors';
import {
  sqlTemplateError,
  type DatabaseConnectorTool,
} from '#shared/steps/database/database-connector';
import { isRecord, type JsonRecord, parseExactJson, plainText } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';
import type { StepContext } from '#shared/workflow/step-context';
import { templateReference } from '#shared/workflow/step-inputs';

import type {
  ConnectorRuntimeRequest,
  DynamicAuthentication,
} from '../../integrations/runtime/runtime-request';
import { StepInputs } from '../../step-kit/step-inputs';
import { inputsFor } from '../database/inputs-for';

const MAX_KILOBYTES = 256;
const MAX_DEPTH = 20;

/** An input that holds an object, or names one, with the values of the run in its texts. */
export function objectOf(inputs: StepInputs, name: string, label: string): JsonRecord {
  const value = inputs.json(name);
  if (value === undefined && inputs.written(name)) {
    throw new Error(`${label} must be valid JSON before workflow variables are resolved.`);
  }
  const object = value ?? {};
  if (!isRecord(object)) throw new Error(`${label} must resolve to a JSON object.`);
  assertPlain(object);
  if (Buffer.byteLength(JSON.stringify(object)) > MAX_KILOBYTES * 1024) {
    throw new Error(`${label} exceeds the ${MAX_KILOBYTES} KB safety limit.`);
  }
  return object;
}

function assertPlain(value: unknown, depth = 0): void {
  if (depth > MAX_DEPTH) {
    throw new Error(`Connector values exceed the maximum nesting depth of ${MAX_DEPTH}.`);
  }
  if (typeof value !== 'object' || value === null) return;
  for (const [key, member] of Object.entries(value)) {
    if (unsafeVariableKeys.has(key.toLowerCase())) {
      throw new Error(`Connector values contain the unsafe key "${key}".`);
    }
    assertPlain(member, depth + 1);
  }
}

/**
 * The arguments as somebody wrote them; undefined when the run's data holds them as a whole. With a
 * value outside of its texts, nobody could tell what was written from what the value added.
 */
export function writtenArguments(value: unknown = {}): JsonRecord | undefined {
  if (typeof value === 'string' && templateReference(value)) return undefined;
  const written = typeof value === 'string' ? parseExactJson(value.trim() || '{}') : (value ?? {});
  if (isRecord(written)) return written;
  throw new NonRetryableError(
    'Connector tool arguments must be valid JSON before workflow variables are resolved.',
  );
}

/** The statement stays as it is written: values of the run reach it as parameters only. */
export function databaseArguments(
  written: JsonRecord,
  { jsonInputs, operation }: DatabaseConnectorTool,
  context: StepContext,
): JsonRecord {
  const inputs = new StepInputs(written, context);
  const refusal = sqlTemplateError(plainText(written.sql));
  if (refusal) throw new Error(refusal);
  const valueOf = (name: string): unknown => {
    if (name === 'sql') return written.sql;
    if (!jsonInputs.includes(name)) return inputs.withRenderedTexts(written[name]);
    const value = inputsFor(name, inputs, operation, plainText(written.sql)).json(name);
    if (value === undefined && inputs.written(name)) {
      throw new Error(`"${name}" must be valid JSON before workflow variables are resolved.`);
    }
    return value;
  };
  return Object.fromEntries(Object.keys(written).map((name) => [name, valueOf(name)]));
}

/** What differs from the settings of a web API for this one call, if anything does. */
export function runtimeRequestOf(inputs: StepInputs): ConnectorRuntimeRequest | undefined {
  const request = {
    pathParameters: objectOf(inputs, 'pathParameters', 'Dynamic path parameters'),
    queryParameters: objectOf(inputs, 'queryParameters', 'Dynamic query parameters'),
    headers: objectOf(inputs, 'headers', 'Dynamic headers'),
  };
  if (inputs.written('authentication')) {
    const given = objectOf(inputs, 'authentication', 'Dynamic authentication');
    return { ...request, authentication: authenticationOf(given) };
  }
  const isEmpty = Object.values(request).every((part) => Object.keys(part).length === 0);
  return isEmpty ? undefined : request;
}

/** The fields of each way to sign in for one call. */
const AUTHENTICATION_FIELDS = new Map<string, readonly (keyof DynamicAuthentication)[]>([
  ['inherit', []],
  ['none', []],
  ['bearer', ['token', 'header']],
  ['api-key', ['in', 'name', 'value']],
  ['basic', ['username', 'password']],
  ['header', ['name', 'value']],
]);

function authenticationOf(given: JsonRecord): DynamicAuthentication {
  const type = plainText(given.type).trim().toLowerCase();
  const fields = AUTHENTICATION_FIELDS.get(type);
  if (!fields) {
    throw new Error(
      'Dynamic authentication type must be inherit, none, bearer, api-key, basic, or header.',
    );
  }
  const place = plainText(given.in).trim().toLowerCase();
  if (type === 'api-key' && place !== 'header' && place !== 'query') {
    throw new Error('Dynamic API-key authentication requires "in" to be "header" or "query".');
  }
  const texts = fields.map((field) => [field, plainText(given[field])]);
  return { type, ...Object.fromEntries(texts), ...(place && { in: place }) };
}
