/*
 * Turns an OpenAPI, Swagger or Postman document into a connector, or into a preview of one. Both
 * ways go through readApiDocument, which takes pasted text or fetches it with fetchSpec, and has
 * it parsed by workOnTexts. previewSpec then derives the tools, counts and warnings to show, while
 * importSpec saves the parsed document. They parse separately, so an import from an address
 * fetches it again and can see a newer document than the preview did.
 */
import { withinTime } from '#node/within-time';
import { toolsForIntegration } from '#shared/connectors/endpoint-tools';
import type { ParsedApiDocument, SpecPreview } from '#shared/records/api-document';
import type { ApiSourceType } from '#shared/records/integration';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';
import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import { megabytes, readResponseTextCapped } from '../../http/read-response';
import { workOnTexts } from '../../workspaces/search/text-thread';
import { connectorCategoryService } from './connector-category-service';
import { saveIntegration } from './integration-records';

/** The description of an API: its text, or else where it is. */
export interface ApiDocumentSource {
  readonly sourceType: ApiSourceType;
  readonly specText?: string | undefined;
  readonly sourceUri?: string | null | undefined;
}

const FETCH_TIMEOUT_MS = 20_000;
const MAX_DOCUMENT_BYTES = 5 * 1024 * 1024;

/** Fetches the description of an API, which can be at any address that requests may go to. */
export async function fetchSpec(address: string): Promise<string> {
  const url = URL.parse(address.trim());
  if (!url) throw new Error('The address of the API document is not complete.');
  // URL.parse also accepts schemes such as file and data, which are refused here.
  if (!/^https?:$/.test(url.protocol)) throw new Error('API document URL must use http or https.');
  const limit = { ms: FETCH_TIMEOUT_MS, timeoutMessage: 'API document import timed out.' };
  // The limit of 20 seconds covers the whole download, as the body is read inside it as well.
  return withinTime(limit, async (signal) => {
    const response = await fetchWithValidatedRedirects(
      url,
      { headers: { accept: 'application/json, text/plain;q=0.9, */*;q=0.8' }, signal },
      { label: 'API document import' },
    );
    if (!response.ok) {
      // The body is discarded to free the connection, and a failure in that must not hide the
      // status, which is the useful message.
      await response.body?.cancel().catch(() => {});
      const { status, statusText } = response;
      // The status text can be empty, as with HTTP/2, and the trim then removes the blank left
      // after the number.
      throw new Error(`Could not load API document: ${`${status} ${statusText}`.trim()}`);
    }
    const { text } = await readResponseTextCapped(response, MAX_DOCUMENT_BYTES, {
      onOverflow: 'throw',
      overflowMessage: (bytes) =>
        `API document is too large (over ${megabytes(bytes)} MB). Import a document under 5 MB.`,
    });
    return text;
  });
}

/** Reads the description of an API, without storing anything. */
export async function readApiDocument(
  { sourceType, specText, sourceUri }: ApiDocumentSource,
  emptyMessage: string,
): Promise<ParsedApiDocument> {
  const address = sourceUri?.trim();
  // Pasted text wins, and the address is fetched only when that text is missing or blank.
  const text = specText?.trim() || (address ? await fetchSpec(address) : '');
  // Covers a fetched document that is blank, as well as a source with neither text nor address.
  if (!text.trim()) throw new Error(emptyMessage);
  return workOnTexts('readApiDocument', {
    text,
    ...(sourceType === 'postman' && { kind: 'postman' }),
    ...(address && { address }),
  });
}

/** Tells what an import would create. */
export async function previewSpec(source: ApiDocumentSource): Promise<SpecPreview> {
  // Taken out here so that they do not reach the preview with the rest of the document;
  // withoutBody comes back as a warning.
  const {
    sourceType: _,
    withoutBody = [],
    ...document
  } = await readApiDocument(
    source,
    'Paste an OpenAPI, Swagger, or Postman document (JSON or YAML) first.',
  );
  const tools = toolsForIntegration(document).map(
    ({ name, description, http: { method, path }, permission, outputShape, inputSchema }) => {
      const { properties, required: requiredArguments = [] } = inputSchema;
      // With the properties id and q, of which id is required, this leaves q.
      const optionalArguments = Object.keys(properties).filter(
        (argument) => !requiredArguments.includes(argument),
      );
      return {
        name,
        description,
        method,
        path,
        permission,
        outputShape,
        requiredArguments,
        optionalArguments,
      };
    },
  );
  const permissions = { read: 0, write: 0, destructive: 0 };
  // Relies on each permission being one of the three keys above; another value would add a NaN
  // entry instead of a count.
  for (const { permission } of tools) permissions[permission]++;
  // The document is spread first, so the fields below win over any of the same name. An API with
  // OAuth needs no credential typed in, as its tokens come from a sign-in. Each warning that does
  // not apply is an empty text and is filtered out; of 23 requests without a body, the first 20
  // are named and an ellipsis stands for the others.
  return {
    ...document,
    category: connectorCategoryService.defaultCategoryName(),
    requiresCredential: document.authType !== 'none' && document.authType !== 'oauth2',
    endpointCount: tools.length,
    permissions,
    tools,
    warnings: [
      document.baseUrl
        ? ''
        : 'This document declares no server URL. Enter the base URL the API is served from.',
      tools.length > 0 ? '' : 'No callable operations were found in this document.',
      withoutBody.length > 0
        ? `These requests come without their body, as it is a form, a file or a GraphQL query: ${withoutBody.slice(0, 20).join(', ')}${withoutBody.length > 20 ? ' …' : ''}.`
        : '',
    ].filter(Boolean),
  };
}

/** Adds a connector for what a document describes. */
export async function importSpec(
  source: ApiDocumentSource & { readonly name: string; readonly category?: string | undefined },
): Promise<StoredApiIntegration> {
  const { name, category, sourceType, sourceUri = null } = source;
  // Left out because it serves the preview's warning and is not part of the stored connector.
  const { withoutBody: _, ...document } = await readApiDocument(
    source,
    'Provide an OpenAPI/Swagger/Postman document (JSON or YAML) or a URL.',
  );
  // The order matters: the fields after the spread replace those of the document, so the user's
  // name and category win unless they are blank.
  return saveIntegration({
    ...document,
    name: name.trim() || document.name,
    category: category?.trim() || connectorCategoryService.defaultCategoryName(),
    sourceType,
    sourceUri,
  });
}
