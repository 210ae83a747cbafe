/*
 * Asks a GraphQL server for its schema and drafts a connector manifest from the answer, with one
 * operation for each query or mutation found. The request has limits on time and size, and an
 * answer passes several checks before it is read as a schema. The caller's headers serve for this
 * request alone: the manifest learns the kind of login, not its value.
 */
import { withinTime } from '#node/within-time';
import {
  findIntrospectionSchema,
  GRAPHQL_INTROSPECTION_QUERY,
  type GraphQlOperation,
  graphQlOperations,
  graphQlRequestBody,
} from '#shared/connectors/manifest/graphql-operations';
import type { ConnectorManifest } from '#shared/connectors/manifest/manifest-fields';
import { parseJson, recordOf } from '#shared/workflow/json-value';

import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import { readResponseTextCapped } from '../../http/read-response';
import { draftManifest, type DraftOperation } from './manifest-draft';

const INTROSPECTION_TIMEOUT_MS = 20_000;
const MAX_SCHEMA_BYTES = 5 * 1024 * 1024;

/** Makes a manifest of what a GraphQL server says about itself. The headers may hold a login. */
export async function draftManifestFromGraphQl(
  endpointUrl: string,
  headers: Readonly<Record<string, string>> = {},
): Promise<string> {
  // Blanks around a pasted address are dropped; what still can't be parsed gives null, not an
  // exception.
  const url = URL.parse(endpointUrl.trim());
  if (!url) throw new Error(`That is not a valid absolute URL: ${endpointUrl}`);
  if (!/^https?:$/.test(url.protocol)) {
    throw new Error('A GraphQL endpoint must use HTTP or HTTPS.');
  }
  const schema = findIntrospectionSchema(await introspect(url, headers));
  if (!schema) throw new Error('That response is not a GraphQL introspection result.');
  const operations = graphQlOperations(schema);
  if (operations.length === 0) {
    throw new Error('The schema declares no queries or mutations to import.');
  }
  const { origin, pathname, hostname } = url;
  const host = hostname.replace(/^www\./, '');
  return draftManifest({
    id: host,
    fallbackId: 'graphql',
    name: `${host} GraphQL`,
    // A query may hold a key, and others will read this.
    description: `Imported from the GraphQL schema at ${origin}${pathname}.`,
    baseUrl: new URL(origin),
    auth: authFromHeaders(headers),
    operations: operations.map((operation) => operationOf(operation, pathname)),
  });
}

async function introspect(url: URL, given: Readonly<Record<string, string>>): Promise<unknown> {
  const headers = new Headers({
    'content-type': 'application/json',
    accept: 'application/json',
  });
  // Setting ignores case and replaces, so a caller's "Content-Type" takes the place of the default
  // instead of being added to it.
  for (const [name, value] of Object.entries(given)) headers.set(name, value);
  const limit = {
    ms: INTROSPECTION_TIMEOUT_MS,
    timeoutMessage: 'The endpoint did not give its schema within 20 seconds. Try again.',
  };
  // The body is read inside the limit too, so a server that answers at once but sends slowly still
  // runs out of time.
  const { response, text } = await withinTime(limit, async (signal) => {
    // A login may stand under any header name, so each header that the caller gave is declared
    // sensitive, whatever its case.
    const answered = await fetchWithValidatedRedirects(
      url,
      {
        method: 'POST',
        headers,
        body: JSON.stringify({ query: GRAPHQL_INTROSPECTION_QUERY }),
        signal,
      },
      { label: 'GraphQL endpoint', isSensitiveHeader: (name) => new Headers(given).has(name) },
    );
    // A cut schema would be broken JSON, so too long an answer throws instead of being shortened.
    const schema = await readResponseTextCapped(answered, MAX_SCHEMA_BYTES, {
      onOverflow: 'throw',
      overflowMessage: () => 'That schema is larger than the 5 MB limit.',
    });
    return { response: answered, text: schema.text };
  });
  // The status text can be empty, as over HTTP/2; trimming then leaves "401" without a trailing
  // blank.
  if (!response.ok) {
    const status = `${response.status} ${response.statusText}`.trim();
    throw new Error(
      `The endpoint answered ${status}. If it needs a token, add it as a header and try again.`,
    );
  }
  const answer = parseJson(text);
  if (answer === undefined) {
    throw new Error(
      'The endpoint did not return JSON. Check that the URL is the GraphQL endpoint itself, not a playground page.',
    );
  }
  // GraphQL servers may report errors with status 200, so a good status alone proves nothing. An
  // empty list of errors passes.
  const { errors } = recordOf(answer);
  if (Array.isArray(errors) && errors.length > 0) {
    const { message } = recordOf(errors[0]);
    // The server's own words go into the message, so their length is limited; a missing or odd
    // message gets a stock reason.
    const reason =
      typeof message === 'string' && message ? message.slice(0, 500) : 'no reason given';
    throw new Error(`The endpoint refused introspection: ${reason}.`);
  }
  return answer;
}

/** How the author signed in, without the login itself. */
function authFromHeaders(headers: Readonly<Record<string, string>>): ConnectorManifest['auth'] {
  // The lookup ignores case. No other header is taken for a login, so "X-Api-Key" alone gives
  // 'none'.
  const login = new Headers(headers).get('authorization');
  if (login === null) return { type: 'none' };
  // "bearer abc" becomes a bearer login. Another scheme, such as "Basic abc", becomes a key that
  // is sent whole in the same header.
  return /^bearer\s/i.test(login)
    ? { type: 'bearer' }
    : { type: 'api-key', header: 'Authorization' };
}

function operationOf(operation: GraphQlOperation, path: string): DraftOperation {
  const { kind, field, description } = operation;
  // The kind is part of the id because a query and a mutation may share a field name: "query-user"
  // and "mutation-user" stay apart. Method and path are the same for all operations; the body
  // tells them apart.
  return {
    id: `${kind}-${field}`,
    name: `${kind === 'query' ? 'Query' : 'Mutation'}: ${field}`,
    description: description || `The ${field} ${kind}.`,
    method: 'POST',
    path,
    query: [],
    headers: [],
    bodyTemplate: graphQlRequestBody(operation),
  };
}
