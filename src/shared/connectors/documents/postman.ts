/*
 * Flattens the folders of a Postman collection into a list of endpoints. `requestsIn` walks the
 * tree, each address is read as text or put together by `addressOf`, and `pathFromUrl` cuts the
 * path from it. Origins are gathered along the way, and become the base address when the requests
 * agree on a single one. Names of requests whose body could not be taken over are returned in
 * `withoutBody`.
 */
import type { ParsedApiDocument } from '#shared/records/api-document';
import type { ApiEndpoint } from '#shared/records/api-endpoint';
import { isRecord, type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';

import { apiMethodOf, endpointPath } from '../normalize-endpoints';
import { importedPath, importedText } from './imported-text';

/** Reads a Postman collection. Its variables become what the caller gives. */
export function parsePostman(collection: JsonRecord): ParsedApiDocument {
  const info = recordOf(collection.info);
  const origins = new Set<string>();
  const endpoints: ApiEndpoint[] = [];
  const withoutBody: string[] = [];
  for (const { prefix, item } of requestsIn(collection)) {
    const request = recordOf(item.request);
    const { url } = request;
    const address = typeof url === 'string' ? url : addressOf(recordOf(url));
    // A variable may stand for the host, and then it is not known.
    const host = /^\s*https?:\/\/[^/?#{}]+(?=[/?#]|$)/i.exec(address)?.[0];
    const origin = host && URL.parse(host)?.origin;
    if (origin) origins.add(origin);
    const { raw: body, mode } = recordOf(request.body);
    const name = plainText(item.name ?? (address || 'Request'));
    // Bodies of other modes, such as `formdata`, hold no raw text. The endpoint is still kept,
    // with an empty template.
    if (typeof body !== 'string' && mode && mode !== 'raw') withoutBody.push(name);
    // `params` stays empty because the query remains in the path. A method that is not known falls
    // back to GET.
    endpoints.push({
      id: `pm-${endpoints.length + 1}`,
      name: `${prefix}${name}`.replace(/\s+\/\s+$/, ''),
      method: apiMethodOf(request.method) ?? 'GET',
      path: pathFromUrl(address),
      description: descriptionOf(request.description),
      headers: headersOf(request.header),
      params: [],
      bodyTemplate: typeof body === 'string' ? importedText(body) : '',
    });
  }
  // With two origins there is no single base that fits, so it is left empty.
  const [baseUrl = '', ...others] = origins;
  return {
    name: plainText(info.name) || 'Imported Postman Collection',
    description: descriptionOf(info.description),
    baseUrl: others.length === 0 ? baseUrl : '',
    authType: 'none',
    authHeader: null,
    authQueryParam: null,
    sourceType: 'postman',
    endpoints,
    withoutBody,
  };
}

/** Converters write the parts of an address, and leave out the whole. */
function addressOf({ raw, protocol, host, port, path, query }: JsonRecord): string {
  if (raw) return plainText(raw);
  const joined = (parts: unknown, mark: string) =>
    (Array.isArray(parts) ? parts : [parts])
      .map((part) => plainText(isRecord(part) ? part.value : part))
      .join(mark);
  const name = joined(host, '.');
  // A host that begins with a variable may already hold the scheme, as `{{baseUrl}}` often does,
  // so none is put before it.
  const start = protocol && !name.startsWith('{{') ? `${plainText(protocol)}://` : '';
  const pairs = (Array.isArray(query) ? query : [])
    .map(recordOf)
    .filter(({ key, disabled }) => key && !disabled)
    .map(({ key, value }) => `${plainText(key)}=${plainText(value)}`);
  return [
    `${start}${name}${port ? `:${plainText(port)}` : ''}`,
    `/${joined(path, '/').replace(/^\//, '')}`,
    pairs.length > 0 ? `?${pairs.join('&')}` : '',
  ].join('');
}

/** The requests in all folders, in order, each with the names of its folders. */
function* requestsIn(
  { item }: JsonRecord,
  prefix = '',
): Generator<{ readonly prefix: string; readonly item: JsonRecord }> {
  if (!Array.isArray(item)) return;
  for (const entry of item) {
    if (!isRecord(entry)) continue;
    if (Array.isArray(entry.item)) yield* requestsIn(entry, `${prefix}${plainText(entry.name)} / `);
    else if (isRecord(entry.request)) yield { prefix, item: entry };
  }
}

/** Collections also describe things by an object with the text in it. */
const descriptionOf = (value: unknown) => plainText(isRecord(value) ? value.content : value);

const headersOf = (headers: unknown) =>
  (Array.isArray(headers) ? headers : []).flatMap((header: unknown) => {
    const { key, value, disabled } = recordOf(header);
    const name = plainText(key);
    return name && !disabled
      ? { key: importedText(name), value: importedText(plainText(value)) }
      : [];
  });

/** The path of an endpoint in the address of a request. */
export function pathFromUrl(address: string): string {
  // The variable in front stands for the base: `{{base}}/orders` leaves `/orders`, and `{{base}}`
  // alone leaves `/`.
  const afterVariable = /^\{\{[^{}]+\}\}([^]*)$/.exec(address)?.[1];
  if (afterVariable !== undefined) return importedPath(afterVariable || '/');
  const url = URL.parse(address);
  if (url) {
    // An address parser also encodes the braces of variables.
    const written = `${url.pathname}${url.search}`.replace(
      /%7B%7B(.*?)%7D%7D/gi,
      (_encoded, name: string) => `{{${name}}}`,
    );
    // The braces have to be back by now, because `importedPath` would take `%7B%7BorderId%7D%7D`
    // for plain text and leave no placeholder.
    return importedPath(written);
  }
  return importedPath(endpointPath(address.replace(/^https?:\/\/[^/]*/i, '')));
}
