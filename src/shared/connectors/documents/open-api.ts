/*
 * Turns a parsed OpenAPI 3 or Swagger 2 document into endpoints with templates for their requests.
 * For each operation the parameters are merged first and then split by location, while those for
 * forms and bodies go on to `requestBody`, because Swagger 2 describes a body as a parameter.
 * Bodies and response shapes are written by two `SchemaExamples`, each with a budget that the
 * endpoints share. Pieces of an unusable shape are skipped or get a fallback.
 */
import type { ParsedApiDocument } from '#shared/records/api-document';
import type {
  ApiEndpoint,
  ApiParameter,
  ApiParameterStyle,
  ApiValueType,
} from '#shared/records/api-endpoint';
import { isRecord, type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';

import { apiMethodOf, valueTypeOf } from '../normalize-endpoints';
import { type ApiParameterLocation, isApiParameterStyleForLocation } from '../parameter-styles';
import { importedPath, importedText, placeholder, placeholderName } from './imported-text';
import { detectOpenApiAuth } from './open-api-auth';
import { resolveReference } from './references';
import { SchemaExamples } from './schema-examples';

/** Reads an OpenAPI 3 or Swagger 2 document. What it cannot use of it, it passes over. */
export function parseOpenApi(document: JsonRecord, address?: string): ParsedApiDocument {
  const info = recordOf(document.info);
  // The budget of a writer runs down over the whole document. Once it is spent, later endpoints
  // get the empty body and a null response shape, so a huge document still ends in reasonable
  // time.
  const examples = new SchemaExamples(document);
  const bodies = new SchemaExamples(document, (name, schema) =>
    isTextual(valueTypeIn(schema, document)) ? placeholder(name) : `${BARE}${placeholder(name)}`,
  );
  const endpoints = Object.entries(recordOf(document.paths)).flatMap(([path, item]) => {
    if (!isRecord(item)) return [];
    return Object.entries(item).flatMap(([key, operation]) => {
      const method = apiMethodOf(key);
      if (!method || !isRecord(operation)) return [];
      // The operation's own list comes second, so that its parameters win over those of the path
      // item.
      const parameters = mergedParameters([item.parameters, operation.parameters], document);
      const name = operation.summary || operation.operationId || `${method} ${path}`;
      const endpoint: ApiEndpoint = {
        id: endpointId(plainText(operation.operationId) || `${key}-${path}`),
        name: plainText(name),
        method,
        path: importedPath(path),
        description: plainText(operation.description),
        params: parametersIn('query', parameters, document),
        pathParameters: parametersIn('path', parameters, document),
        headers: parametersIn('header', parameters, document),
        cookies: parametersIn('cookie', parameters, document),
        ...requestBody(operation.requestBody, parameters, bodies),
        responseShape: responseShape(operation.responses, examples),
      };
      return endpoint;
    });
  });
  return {
    name: plainText(info.title) || 'Imported API',
    description: plainText(info.description),
    baseUrl: baseUrlOf(document, address),
    ...detectOpenApiAuth(document),
    sourceType: 'openapi',
    endpoints,
  };
}

/**
 * Without an `operationId`, `Put` on `/pets/{petId}` goes in as `Put-/pets/{petId}` and comes out
 * as `Put--pets-petId`: each run of other characters becomes one dash, and a dash at either end
 * goes.
 */
const endpointId = (name: string) => name.replace(/[^A-Za-z0-9_-]+/g, '-').replace(/^-|-$/g, '');

/** Many documents name their server by a path alone, which is meant from where the document is. */
function baseUrlOf(document: JsonRecord, address: string | undefined): string {
  const { servers, host, basePath, schemes } = document;
  const server = recordOf(Array.isArray(servers) ? servers[0] : undefined);
  const variables = recordOf(server.variables);
  // With a default of `v3`, `/api/{version}` becomes `/api/v3`. A variable without a default keeps
  // its braces.
  let written = plainText(server.url)
    .trim()
    .replace(/\{([^{}]+)\}/g, (variable, name: string) => {
      const { default: usual } = recordOf(variables[name]);
      return usual === undefined ? variable : plainText(usual);
    });
  if (!written && host) {
    const scheme = plainText(Array.isArray(schemes) ? schemes[0] : '') || 'https';
    written = `${scheme}://${plainText(host)}${plainText(basePath)}`;
  }
  written ||= plainText(basePath);
  const url = written ? URL.parse(written, address) : null;
  // A bare path cannot be parsed without `address`, which gives null here and so an empty base.
  if (!url || !/^https?:$/.test(url.protocol)) return '';
  // An address that is whole stays as it was written.
  return URL.canParse(written) ? written : url.href.replace(/\/$/, '');
}

/** A later parameter takes the place of an earlier one of the same name. */
export function mergedParameters(lists: readonly unknown[], document: unknown): JsonRecord[] {
  const parameters = new Map<string, JsonRecord>();
  for (const given of lists.flatMap((list): unknown[] => (Array.isArray(list) ? list : []))) {
    const { value } = resolveReference(given, document);
    if (!isRecord(value) || !value.in || !value.name) continue;
    // The location is part of the key, so a `q` in the query and a `q` in the headers both stay. A
    // replaced parameter keeps the position of the one before it, as a Map does.
    parameters.set(`${plainText(value.in)}:${plainText(value.name)}`, value);
  }
  return [...parameters.values()];
}

function parametersIn(
  location: ApiParameterLocation,
  parameters: readonly JsonRecord[],
  document: unknown,
): ApiParameter[] {
  return parameters.flatMap((parameter) => {
    if (parameter.in !== location) return [];
    const name = plainText(parameter.name).trim();
    // The path has its placeholder under the same name.
    const key = location === 'path' ? placeholderName(name) : name;
    // A parameter without a usable name cannot be sent or filled in, so it is dropped.
    if (!key) return [];
    const description = plainText(parameter.description).trim();
    return {
      key,
      value: importedText(plainText(parameter.example)),
      ...(parameter.required === true && { required: true }),
      valueType: valueTypeIn(parameter.schema ?? parameter, document),
      ...styleOf(parameter, location),
      ...(parameter.allowReserved === true && { allowReserved: true }),
      ...(description && { description }),
    };
  });
}

/** How Swagger 2 says that a list is written. */
const COLLECTION_FORMATS = new Map<string, { style: ApiParameterStyle; explode: boolean }>([
  ['multi', { style: 'form', explode: true }],
  ['csv', { style: 'form', explode: false }],
  ['ssv', { style: 'spaceDelimited', explode: false }],
  ['pipes', { style: 'pipeDelimited', explode: false }],
  ['tsv', { style: 'tabDelimited', explode: false }],
]);

function styleOf(parameter: JsonRecord, location: ApiParameterLocation) {
  const { style, explode, collectionFormat } = parameter;
  const format = COLLECTION_FORMATS.get(plainText(collectionFormat).toLowerCase());
  // A style that fits the location wins over `collectionFormat`. When the format is used, it
  // brings its own `explode`, which an explicit `explode` then overrides because it is spread
  // last.
  const own = isApiParameterStyleForLocation(style, location) && { style };
  return {
    ...(own || (format && isApiParameterStyleForLocation(format.style, location) && format)),
    ...(typeof explode === 'boolean' && { explode }),
  };
}

function valueTypeIn(
  schema: unknown,
  document: unknown,
  usual: ApiValueType = 'string',
): ApiValueType {
  // `usual` is the answer when the schema, after its references are followed, names no type that
  // we know.
  const { value } = resolveReference(schema, document);
  return valueTypeOf(recordOf(value).type) ?? usual;
}

const EMPTY_BODY = '{\n  \n}';

/** Marks a placeholder that stands without quotes: its value is a number, or yes or no. */
const BARE = '\u0001';
const isTextual = (type: ApiValueType) => !['number', 'integer', 'boolean'].includes(type);
const withBareValues = (json: string) => json.replace(/"\\u0001(\{\{[^{}]+\}\})"/g, '$1');

const FORM = 'application/x-www-form-urlencoded';

/** The fields of a form, for a description that knows no JSON for the body. */
function formBody(body: JsonRecord, parameters: readonly JsonRecord[], examples: SchemaExamples) {
  const fields = parameters.filter((parameter) => parameter.in === 'formData');
  const content = recordOf(body.content);
  // A multipart body counts as an upload only when the URL-encoded form is not offered beside it,
  // since that one can be written as text. A Swagger 2 field of type `file` decides for an upload
  // at once.
  const isUpload =
    fields.some(({ type }) => type === 'file') ||
    (!content[FORM] && Object.keys(content).some((type) => type.startsWith('multipart/')));
  if (isUpload) return { bodyTemplate: EMPTY_BODY, bodyFormat: 'upload' as const };
  const example = recordOf(examples.value(recordOf(content[FORM]).schema));
  const names =
    fields.length > 0 ? fields.map(({ name }) => plainText(name)) : Object.keys(example);
  // Undefined leaves the fallback to the caller: an empty text where there is no body, an empty
  // object where one is described.
  if (names.length === 0) return undefined;
  // The API gets the name as it is, encoded, while the placeholder gets a cleaned one: `user name`
  // gives `user%20name={{ input.params.user_name }}`.
  const pairs = names.map((name) => `${encodeURIComponent(name)}=${placeholder(name)}`);
  return { bodyTemplate: pairs.join('&'), bodyFormat: 'form' as const };
}

function requestBody(
  written: unknown,
  parameters: readonly JsonRecord[],
  examples: SchemaExamples,
): Pick<
  ApiEndpoint,
  'bodyTemplate' | 'bodyRequired' | 'bodyType' | 'bodyDescription' | 'bodyFormat'
> {
  // Swagger 2 puts the body among the parameters, with its schema directly on it, which
  // `jsonSchemaOf` also reads.
  const given = written ?? parameters.find((parameter) => parameter.in === 'body');
  const { value: body } = resolveReference(given, examples.document);
  if (!isRecord(body)) return formBody({}, parameters, examples) ?? { bodyTemplate: '' };
  const required = body.required === true && { bodyRequired: true };
  const schema = jsonSchemaOf(body);
  if (!schema) {
    return { ...(formBody(body, [], examples) ?? { bodyTemplate: EMPTY_BODY }), ...required };
  }
  const bodyDescription = plainText(body.description).trim();
  // The marks must go after the JSON text is written, because a placeholder without quotes could
  // not pass through `JSON.stringify`.
  const bodyTemplate = withBareValues(examples.text(schema) ?? EMPTY_BODY);
  // Schemas that are put together from others say nothing of their own type.
  const usualType = /^[{[]/.test(bodyTemplate) ? 'object' : 'string';
  return {
    bodyTemplate,
    ...required,
    bodyType: valueTypeIn(schema, examples.document, usualType),
    ...(bodyDescription && { bodyDescription }),
  };
}

export function jsonSchemaOf({ content, schema }: JsonRecord): unknown {
  if (!isRecord(content)) return schema;
  // Exact `application/json` is preferred; otherwise the first type with `json` in it serves, such
  // as `application/vnd.api+json`.
  const json = Object.keys(content).find((type) => /json/i.test(type));
  return recordOf(content['application/json'] ?? (json && content[json])).schema;
}

/** An example of the first success that is described. */
function responseShape(responses: unknown, examples: SchemaExamples): string | null {
  const codes = Object.keys(recordOf(responses)).filter((code) => /^2\d\d$/.test(code));
  // The lowest code comes first, but one without a usable schema is passed over: a 201 with a
  // description alone leaves the answer to the 202. Keys such as `default` are not looked at.
  for (const code of codes.toSorted()) {
    const { value } = resolveReference(recordOf(responses)[code], examples.document);
    const schema = isRecord(value) ? jsonSchemaOf(value) : undefined;
    const example = schema ? examples.text(schema) : undefined;
    if (example !== undefined) return example;
  }
  return null;
}
