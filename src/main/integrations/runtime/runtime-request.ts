import { NonRetryableError } from '#shared/errors';

import { removeQueryParameter, appendQueryPair } from '../../http/query-pairs';
import { membersOf, wireScalar } from './written-parameters';

/** What a caller changes for one call of a tool. */
export interface ConnectorRuntimeRequest {
  /** By their names in the path, or by those of their arguments. */
  readonly pathParameters?: Readonly<Record<string, unknown>>;
  /** No value removes a parameter, and a header too. */
  readonly queryParameters?: Readonly<Record<string, unknown>>;
  readonly headers?: Readonly<Record<string, unknown>>;
  readonly authentication?: DynamicAuthentication;
}

/** A credential in place of the connector's own. */
export interface DynamicAuthentication {
  /** "inherit" when absent. */
  readonly type?: string;
  readonly token?: string;
  readonly header?: string;
  readonly in?: string;
  readonly name?: string;
  readonly value?: string;
  readonly username?: string;
  readonly password?: string;
}

/** They say where a request goes and where it ends. */
const FORBIDDEN_RUNTIME_HEADERS = [
  'connection',
  'content-length',
  'host',
  'keep-alive',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
];
const UNSAFE_NAMES = ['__proto__', 'prototype', 'constructor'];

export function assertRuntimeHeaderName(header: string): void {
  const name = header.trim().toLowerCase();
  if (!name) throw new NonRetryableError('Runtime header names cannot be empty.');
  if (!FORBIDDEN_RUNTIME_HEADERS.includes(name) && !name.startsWith('proxy-')) return;
  throw new NonRetryableError(
    `Runtime header "${header}" controls HTTP routing or framing and is not allowed.`,
  );
}

export function setRuntimeHeader(headers: Headers, header: string, value: unknown): void {
  assertRuntimeHeaderName(header);
  try {
    if (value == null) headers.delete(header.trim());
    else {
      const text = Array.isArray(value) ? value.map(wireScalar).join(',') : wireScalar(value);
      headers.set(header.trim(), text);
    }
  } catch {
    // The platform's own message would quote the value.
    throw new NonRetryableError(`Runtime header "${header}" has an invalid name or value.`);
  }
}

export function setRuntimeQueryParameter(url: URL, parameter: string, value: unknown): void {
  const name = parameter.trim();
  if (!name || UNSAFE_NAMES.includes(name)) {
    throw new NonRetryableError(`Runtime query parameter "${parameter}" is not allowed.`);
  }
  removeQueryParameter(url, name);
  if (value == null) return;
  if (Array.isArray(value)) {
    for (const item of value) appendQueryPair(url, name, wireScalar(item));
  } else if (typeof value === 'object') {
    for (const [member, text] of membersOf(value)) appendQueryPair(url, `${name}[${member}]`, text);
  } else appendQueryPair(url, name, wireScalar(value));
}
