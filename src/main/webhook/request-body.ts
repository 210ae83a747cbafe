import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';

import { parseExactJson } from '#shared/workflow/json-value';

/** Whoever sends more than this is cut off; others get to read that their body was too large. */
const MAX_DRAINED = 10_000_000;

/** The whole body as text, or undefined when it is larger than the limit. */
export function collectRequestBody(
  stream: IncomingMessage,
  maxBytes: number,
): Promise<string | undefined> {
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = [];
    let bytes = 0;
    stream.on('data', (chunk: Buffer) => {
      bytes += chunk.length;
      if (bytes <= maxBytes) chunks.push(chunk);
      else chunks.length = 0;
      if (bytes > MAX_DRAINED) resolve(undefined);
    });
    stream.on('end', () => {
      resolve(bytes > maxBytes ? undefined : Buffer.concat(chunks).toString());
    });
    stream.on('error', reject);
  });
}

/** By names in lower case, with all values of a header in one text. */
export const flattenHeaders = (headers: IncomingHttpHeaders): Record<string, string> =>
  Object.fromEntries(
    Object.entries(headers).map(([name, value]) => [
      name.toLowerCase(),
      Array.isArray(value) ? value.join(', ') : (value ?? ''),
    ]),
  );

/** The value of a body that says it is JSON, and is. */
export const parseBody = (raw: string, contentType: string): unknown =>
  contentType.includes('application/json') ? (parseExactJson(raw) ?? null) : null;
