/*
 * Turns the endpoints of an API into tools that take one flat object of arguments. The names are
 * settled over the whole list first, and then each endpoint is built by itself. Its parameters are
 * bound to argument names before the values named in its body template, because the latter have to
 * avoid names already given. The input schema is written last, from both lists and from what the
 * example body tells of its fields.
 */
import type {
  ApiEndpoint,
  ApiMethod,
  ApiParameter,
  ApiParameterStyle,
  ApiValueType,
} from '#shared/records/api-endpoint';
import type { ToolDescription } from '#shared/records/connector';
import { parseJson, recordOf } from '#shared/workflow/json-value';

import { bodyTemplateArguments, isCompleteBody } from './body-template';
import { type ApiParameterLocation, isApiParameterStyleForLocation } from './parameter-styles';
import { pathParametersOf } from './path-parameters';
import type { ToolPermission } from './tool-permission';

/** Where one argument of a tool goes in the request. */
export interface ParameterBinding {
  /** In the tool's arguments. */
  readonly argumentName: string;
  /** In the request. */
  readonly name: string;
  readonly location: ApiParameterLocation;
  readonly type: ApiValueType;
  readonly required: boolean;
  readonly description?: string;
  readonly style?: ApiParameterStyle;
  readonly explode?: boolean;
  /**
   * Either true or left out, so its presence is enough to know.
   */
  readonly allowReserved?: true;
}

/**
 * Here the name is the one written in the body template, and the argument name is what the caller
 * passes for it.
 */
export type BodyArgument = Pick<ParameterBinding, 'argumentName' | 'name'>;

/** What a tool takes, as a JSON Schema. */
export interface ToolInputSchema {
  readonly type: 'object';
  readonly properties: Readonly<
    Record<string, Inside & { readonly type?: ApiValueType; readonly description: string }>
  >;
  /**
   * Left out when nothing is required, instead of being an empty list.
   */
  readonly required?: readonly string[];
  readonly additionalProperties: false;
}

/** An endpoint of an imported API, as a tool that takes a flat object of arguments. */
export interface EndpointTool extends ToolDescription {
  readonly inputSchema: ToolInputSchema;
  readonly permission: ToolPermission;
  readonly transport: 'http';
  readonly http: {
    readonly endpointId: string;
    readonly method: ApiMethod;
    /** As it is stored, with its variables. */
    readonly path: string;
    readonly parameters: readonly ParameterBinding[];
    readonly hasBody: boolean;
    /** What the body names, with the argument that fills it. */
    readonly bodyArguments: readonly BodyArgument[];
  };
  /** An example of the answer, as JSON. */
  readonly outputShape: string | null;
}

/** One tool for each endpoint, in their order, each with a name of its own. */
export function toolsForIntegration({
  endpoints = [],
}: {
  readonly endpoints?: readonly ApiEndpoint[];
}): EndpointTool[] {
  // Matched with the endpoints by index below, so both must come from the same list in the same
  // order.
  const names = toolNamesForEndpoints(endpoints);
  return endpoints.map((endpoint, index) => toolForEndpoint(endpoint, names[index]));
}

/**
 * Without a given name the endpoint's own base name is used, which another endpoint may share.
 * Callers with a list pass the names from toolNamesForEndpoints.
 */
export function toolForEndpoint(
  endpoint: ApiEndpoint,
  name: string = baseToolName(endpoint),
): EndpointTool {
  const { id, method, path, description, responseShape } = endpoint;
  const parameters = parameterBindingsForEndpoint(endpoint);
  const bodyArguments = bodyArgumentsOf(endpoint, parameters);
  // The description falls back from the endpoint's text to its name and then to its method and
  // path. Blank text counts as none, so the description of a tool is not empty.
  return {
    name,
    description: description?.trim() || endpoint.name || `${method} ${path}`,
    inputSchema: inputSchema(endpoint, parameters, bodyArguments),
    permission: methodPermission(method),
    transport: 'http',
    http: {
      endpointId: id,
      method,
      path,
      parameters,
      hasBody: hasBody(endpoint),
      bodyArguments,
    },
    outputShape: responseShape ?? null,
  };
}

/**
 * Keys are in capitals and looked up as written. POST, PUT and PATCH are not listed and so count
 * as write.
 */
const METHOD_PERMISSIONS: Readonly<Partial<Record<string, ToolPermission>>> = {
  GET: 'read',
  HEAD: 'read',
  OPTIONS: 'read',
  DELETE: 'destructive',
};

/** What a request may do to the data of its API. */
export const methodPermission = (method: string): ToolPermission =>
  METHOD_PERMISSIONS[method] ?? 'write';

/**
 * A template of nothing but white space is no body.
 */
const hasBody = ({ bodyTemplate }: ApiEndpoint) => Boolean(bodyTemplate?.trim());

const MAX_NAME_LENGTH = 64;

function baseToolName({ id, method, path }: ApiEndpoint): string {
  // An empty id gives way to method and path: PATCH with /users/{id}/:team becomes
  // PATCH-users-id-team. Runs of other characters turn into one hyphen, and hyphens at the ends
  // go. An id such as "---" leaves nothing, hence the fallback.
  const name = (id || `${method}-${path}`)
    .replace(/[^A-Za-z0-9_-]+/g, '-')
    .replace(/-{2,}/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, MAX_NAME_LENGTH);
  return name || 'operation';
}

/** Names that would be alike are numbered. No tool gets the name that another endpoint has by itself. */
export function toolNamesForEndpoints(endpoints: readonly ApiEndpoint[]): string[] {
  const bases = endpoints.map(baseToolName);
  // Filled with all base names before any number is given, so a name is also avoided when its
  // owner comes later in the list.
  const taken = new Set(bases);
  const counts = new Map<string, number>();
  return bases.map((base) => {
    let count = (counts.get(base) ?? 0) + 1;
    // The first endpoint with a base keeps it unnumbered, so the search is for later ones. With
    // list, list and list-2, the second starts at 2, finds list-2 taken and becomes list-3, and
    // the third keeps list-2.
    while (count > 1 && taken.has(`${base}-${count}`)) count++;
    // Stores the number that was reached, not how many were seen, so the next one with this base
    // goes on from there.
    counts.set(base, count);
    if (count === 1) return base;
    taken.add(`${base}-${count}`);
    return `${base}-${count}`;
  });
}

/** Every parameter of an endpoint with the argument that fills it. */
export function parameterBindingsForEndpoint(endpoint: ApiEndpoint): ParameterBinding[] {
  const { path, pathParameters = [], params = [], headers = [], cookies = [] } = endpoint;
  // The name body is reserved only when there is a body. Otherwise a parameter called body keeps
  // its own name.
  const used = new Set(hasBody(endpoint) ? ['body'] : []);
  // The path decides which path parameters exist. A stored one that the path does not name is
  // dropped, and a name with nothing stored gets a bare entry, which binds as a string.
  const inPath = pathParametersOf(path).map(
    (name) => pathParameters.find(({ key }) => key === name) ?? { key: name, value: '' },
  );
  const bind = (location: ApiParameterLocation, parameters: readonly ApiParameter[]) =>
    parameters.flatMap((parameter) => binding(parameter, location, used) ?? []);
  // The order decides who keeps a plain name, since all four share one set: with id in the path
  // and in the query, the path has id and the query gets query_id.
  return [
    ...bind('path', inPath),
    ...bind('query', params),
    ...bind('header', headers),
    ...bind('cookie', cookies),
  ];
}

function bodyArgumentsOf(
  { bodyTemplate = '' }: ApiEndpoint,
  bindings: readonly ParameterBinding[],
): BodyArgument[] {
  // Starts from the names the parameters hold. If the template names id and a parameter already
  // has that argument, the body's becomes body_id.
  const used = new Set(['body', ...bindings.map(({ argumentName }) => argumentName)]);
  return bodyTemplateArguments(bodyTemplate).map((name) => ({
    name,
    argumentName: argumentName(name, 'body', used),
  }));
}

function binding(
  parameter: ApiParameter,
  location: ApiParameterLocation,
  used: Set<string>,
): ParameterBinding | undefined {
  const { valueType = 'string', style, explode, allowReserved } = parameter;
  const name = parameter.key.trim();
  // Leaves before an argument name is chosen, so a nameless parameter uses none up.
  if (!name) return undefined;
  const description = parameter.description?.trim();
  // Optional fields are left out instead of being set to undefined. A style that does not fit the
  // location is dropped, while explode is kept even when false. A path parameter is required
  // whatever is stored, as the address cannot be built without it.
  return {
    argumentName: argumentName(name, location, used),
    name,
    location,
    type: valueType,
    required: location === 'path' || parameter.required === true,
    ...(description && { description }),
    ...(isApiParameterStyleForLocation(style, location) && { style }),
    ...(explode !== undefined && { explode }),
    ...(allowReserved && { allowReserved }),
  };
}

/** The parameter's own name, unless another argument has it. */
function argumentName(name: string, location: string, used: Set<string>): string {
  // Only this longer form has its odd characters replaced. A name that is still free is used
  // exactly as written.
  const longer = `${location}_${name.replace(/[^A-Za-z0-9_-]+/g, '_') || 'value'}`;
  let chosen = used.has(name) ? longer : name;
  // A second query parameter called id finds both id and query_id in use and becomes query_id_2.
  for (let count = 2; used.has(chosen); count++) chosen = `${longer}_${count}`;
  used.add(chosen);
  return chosen;
}

/**
 * The schema does not depend on the tool's name, so the default name will do.
 */
export const inputSchemaForEndpoint = (endpoint: ApiEndpoint): ToolInputSchema =>
  toolForEndpoint(endpoint).inputSchema;

/** What an example tells of the fields or entries of a value, as a JSON Schema. */
interface Inside {
  readonly properties?: Readonly<Record<string, Inside & { readonly type?: string }>>;
  readonly items?: Inside & { readonly type?: string };
}

/** The body's example as a value. Numbers have their placeholders without quotes. */
const exampleOf = ({ bodyTemplate = '', bodyFormat }: ApiEndpoint): unknown =>
  bodyFormat === 'form'
    ? Object.fromEntries(new URLSearchParams(bodyTemplate))
    : (parseJson(bodyTemplate) ?? parseJson(bodyTemplate.replace(/\{\{[^{}]*\}\}/g, 'null')));

function insideOf(example: unknown): Inside {
  // The first entry stands for all of them, so [1, "a"] gives items of type number. An empty list
  // tells nothing.
  if (Array.isArray(example)) return example.length > 0 ? { items: shapeOf(example[0]) } : {};
  const fields = Object.entries(recordOf(example));
  if (fields.length === 0) return {};
  return { properties: Object.fromEntries(fields.map(([name, field]) => [name, shapeOf(field)])) };
}

function shapeOf(example: unknown): Inside & { readonly type?: string } {
  // A placeholder without quotes was read as null, which says nothing of its type. The field is
  // still listed, but without a type.
  if (example == null) return {};
  // An array needs its own test because typeof calls it an object. Whole numbers come out as
  // number, not integer. This and insideOf call each other down to the innermost value.
  return { type: Array.isArray(example) ? 'array' : typeof example, ...insideOf(example) };
}

interface SchemaField {
  readonly name: string;
  readonly type?: ApiValueType;
  readonly description: string;
  readonly required: boolean;
  readonly inside?: Inside;
}

function inputSchema(
  endpoint: ApiEndpoint,
  bindings: readonly ParameterBinding[],
  bodyArguments: readonly BodyArgument[],
): ToolInputSchema {
  // Parameters come first, then the values in the body, then the body itself. The properties keep
  // this order unless a name looks like an array index.
  const fields: SchemaField[] = bindings.map((bound) => ({
    name: bound.argumentName,
    type: bound.type,
    description: bound.description ?? generatedDescription(bound),
    required: bound.required,
  }));
  // These have no type and are optional.
  for (const { argumentName: name, name: place } of bodyArguments) {
    fields.push({ name, description: `Value "${place}" in the request body.`, required: false });
  }
  if (hasBody(endpoint)) {
    // The name cannot clash, since both sets of used names held body from the start. The body is
    // required only if the endpoint says so and isCompleteBody does not accept its template.
    fields.push({
      name: 'body',
      type: endpoint.bodyType ?? 'object',
      description: endpoint.bodyDescription?.trim() || 'Request body.',
      // Whoever calls the tool would have to guess the fields.
      inside: insideOf(exampleOf(endpoint)),
      required: endpoint.bodyRequired === true && !isCompleteBody(endpoint.bodyTemplate ?? ''),
    });
  }
  const required = fields.filter((field) => field.required).map(({ name }) => name);
  return {
    type: 'object',
    properties: Object.fromEntries(
      fields.map(({ name, type, description, inside }) => [
        name,
        { ...(type && { type }), description, ...inside },
      ]),
    ),
    ...(required.length > 0 && { required }),
    additionalProperties: false,
  };
}

/**
 * Keyed by the location type, so a new location does not compile until it has words here.
 */
const PLACES: Readonly<Record<ApiParameterLocation, string>> = {
  path: 'Path parameter',
  query: 'Query parameter',
  header: 'Header',
  cookie: 'Cookie parameter',
};

function generatedDescription({ location, name, argumentName }: ParameterBinding): string {
  // The alias is told only when it differs, so that the caller can see which parameter query_id
  // stands for.
  const alias = argumentName === name ? '' : ` (tool argument "${argumentName}")`;
  return `${PLACES[location]} "${name}"${alias}.`;
}
