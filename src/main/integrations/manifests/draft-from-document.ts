/*
 * Turns an API document into the text of a connector manifest. The shared document reader does the
 * parsing or fetching; this code refuses results that can't make a connector, then maps each
 * endpoint to an operation and leaves out what a manifest may not carry. It installs and stores
 * nothing.
 */
import {
  isCredentialHeader,
  writesRemoteData,
} from '#shared/connectors/manifest/connector-manifest';
import type { ApiEndpoint, ApiParameter } from '#shared/records/api-endpoint';

import { readApiDocument } from '../records/api-documents';
import { draftManifest, type DraftOperation } from './manifest-draft';

const MAX_DOCUMENT_BYTES = 5 * 1024 * 1024;

interface DocumentSource {
  readonly specText?: string | undefined;
  readonly sourceUri?: string | undefined;
}

/** Makes a manifest of an OpenAPI, Swagger or Postman document: of its text, or else of its address. */
export async function draftManifestFromOpenApi(source: DocumentSource): Promise<string> {
  // Limits pasted text only; without any, the length is 0 and the document comes from its address.
  if (Buffer.byteLength(source.specText ?? '') > MAX_DOCUMENT_BYTES) {
    throw new Error('OpenAPI document exceeds the 5 MB limit.');
  }
  const { name, description, baseUrl, authType, authHeader, authQueryParam, endpoints } =
    await readApiDocument(
      { ...source, sourceType: 'openapi' },
      'Paste an API document, choose a file, or give a URL to fetch it from.',
    );
  if (!baseUrl) {
    throw new Error(
      'Could not determine a base URL — add a top-level `servers[0].url` (OpenAPI 3) or `host`/`basePath` (Swagger 2) to the document.',
    );
  }
  // URL.parse gives null for a relative address such as "/v1" instead of throwing, which allows a
  // message that quotes it.
  const base = URL.parse(baseUrl);
  if (!base) {
    throw new Error(`The document's server URL is not a valid absolute URL: ${baseUrl}`);
  }
  if (endpoints.length === 0) {
    throw new Error('No operations were found under `paths` in this OpenAPI document.');
  }
  // An empty name is replaced for display, but goes on as it is for the id, for which
  // draftManifest gets a fallback. Header and query names are passed on only if the API signs in
  // at all.
  return draftManifest({
    id: name,
    fallbackId: 'connector',
    name: name || 'Imported Connector',
    description,
    baseUrl: base,
    auth: {
      type: authType,
      ...(authType !== 'none' && authHeader && { header: authHeader }),
      ...(authType !== 'none' && authQueryParam && { queryParam: authQueryParam }),
    },
    operations: endpoints.map((endpoint) => operationOf(endpoint, authType !== 'none')),
  });
}

/** Many documents name the header of the login at each operation too. No manifest may. */
function operationOf(endpoint: ApiEndpoint, signsIn: boolean): DraftOperation {
  const { id, name, description = '', method, path, params = [], headers = [] } = endpoint;
  // Credential headers are dropped only when the manifest itself signs in; otherwise they stay as
  // ordinary headers. A body is kept only for operations that write.
  return {
    id,
    name,
    description,
    method,
    path,
    query: params.map(pairOf),
    headers: headers.filter(({ key }) => !signsIn || !isCredentialHeader(key)).map(pairOf),
    bodyTemplate: writesRemoteData(endpoint) ? (endpoint.bodyTemplate ?? '') : '',
  };
}

/**
 * Cuts a description of 2,500 characters to 2,000, and leaves out an empty one altogether.
 */
const pairOf = ({ description, ...pair }: ApiParameter): ApiParameter => ({
  ...pair,
  ...(description && { description: description.slice(0, 2000) }),
});
