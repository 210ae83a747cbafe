/*
 * Turns an OpenAPI or Swagger document into a list of endpoints, and derives a short service name
 * for it. Listing reads only methods, paths and names; headers and examples wait behind details,
 * which keeps hold of the operation and of one SchemaExamples shared by the whole list. The
 * document comes from elsewhere, so its parts are read through recordOf and plainText instead of
 * being taken as typed.
 */
import { jsonSchemaOf, mergedParameters } from '#shared/connectors/documents/open-api';
import { resolveReference } from '#shared/connectors/documents/references';
import { SchemaExamples } from '#shared/connectors/documents/schema-examples';
import { type JsonRecord, isRecord, plainText, recordOf } from '#shared/workflow/json-value';

import { API_METHODS, type ApiFieldEntry } from './api-services';

/** An endpoint that a document describes. */
export interface SwaggerEndpoint {
  readonly method: (typeof API_METHODS)[number];
  readonly path: string;
  readonly apiName: string;
  /** Reads the rest, which takes long for all of a large document. */
  readonly details: () => Pick<
    ApiFieldEntry,
    'requestHeaders' | 'responseHeaders' | 'request' | 'response'
  >;
}

export function listSwaggerEndpoints(document: unknown): SwaggerEndpoint[] {
  const examples = new SchemaExamples(document, typeName);
  return Object.entries(recordOf(recordOf(document)['paths'])).flatMap(([path, item]) =>
    API_METHODS.flatMap((method) => {
      // Documents write methods in lower case. Asking only for those in API_METHODS also passes
      // over other keys of a path, such as "parameters" or "head".
      const operation = recordOf(item)[method.toLowerCase()];
      if (!isRecord(operation)) return [];
      // A function, so that merging what the path and the operation declare also waits until
      // details is called.
      const parameters = () =>
        mergedParameters([recordOf(item)['parameters'], operation['parameters']], document);
      return {
        method,
        path,
        apiName: plainText(operation['summary'] || operation['operationId'] || `${method} ${path}`),
        details: () => detailsOf(operation, parameters(), examples),
      };
    }),
  );
}

const typeName = (_name: string, schema: unknown): string => {
  const { type } = recordOf(schema);
  // A type may be a list, as in ["string", "null"], which gives "string". A schema without a type
  // gives "any".
  return plainText(Array.isArray(type) ? type[0] : type) || 'any';
};

function detailsOf(
  operation: JsonRecord,
  parameters: readonly JsonRecord[],
  examples: SchemaExamples,
): ReturnType<SwaggerEndpoint['details']> {
  const { document } = examples;
  const resolved = (value: unknown) => recordOf(resolveReference(value, document).value);
  const sample = (described: JsonRecord) => {
    const schema = jsonSchemaOf(described);
    const example = schema === undefined ? undefined : examples.value(schema);
    // JSON.stringify would return undefined for a missing example, while the entry needs a text.
    return example === undefined ? '' : JSON.stringify(example);
  };
  // OpenAPI 3 has a requestBody; Swagger 2 describes the body as a parameter whose "in" is "body".
  const body =
    operation['requestBody'] ?? parameters.find((parameter) => parameter['in'] === 'body');
  const response = resolved(mainResponse(recordOf(operation['responses'])));
  return {
    requestHeaders: parameters
      .filter((parameter) => parameter['in'] === 'header')
      .map(({ name }) => plainText(name))
      .join(', '),
    responseHeaders: Object.keys(recordOf(response['headers'])).join(', '),
    request: sample(resolved(body)),
    response: sample(response),
  };
}

/** The first success that is described, or else what holds for all statuses. */
function mainResponse(responses: JsonRecord): unknown {
  // With 404, 201 and 200 described, this picks "200"; with only 404 and default, it picks
  // "default".
  const [success = 'default'] = Object.keys(responses)
    .filter((status) => status.startsWith('2'))
    .toSorted();
  return responses[success];
}

/** Parts of an address that every such document has. */
const GENERAL = /^(?:api|apis|docs|api-docs|openapi|swagger|swagger-ui|v\d+|rest|.*\.\w+)$/i;

/** A name such as "iban-service": the title of the document, or what its address tells. */
export function deriveServiceName(document: unknown, address: string): string {
  const { title } = recordOf(recordOf(document)['info']);
  const url = URL.parse(address);
  // Takes the first part of the path that says something: "/api/v1/iban-service/swagger.json"
  // gives "iban-service". An address that can't be parsed gives a null url, and so no part.
  const part = url?.pathname.split('/').find((name) => name !== '' && !GENERAL.test(name));
  // In order of preference. "IBAN Service (v2)" becomes "iban-service-v2"; a run of other
  // characters becomes a single hyphen, so cutting one at each end is enough.
  const names = [plainText(title), part ?? '', url?.hostname ?? ''].map((name) =>
    name
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]+/gu, '-')
      .replace(/^-|-$/g, ''),
  );
  return names.find(Boolean) ?? 'service';
}
