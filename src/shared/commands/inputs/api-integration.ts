/*
 * Builds the schemas that check an imported API: its sign-in settings, its endpoints, their
 * parameters and how their lists are paged. The integration schema holds an array of endpoints,
 * and each endpoint reuses the parameter schema four times and may carry one paging rule. Paging
 * rules are built from plain field maps, which are exported so that other schemas can be made from
 * the same fields. Everything is wrapped in functions, because `z` has no value until
 * `writeSchemasWith` has run.
 */
import { z } from '#shared/commands/schema-language';
import {
  API_BODY_FORMATS,
  API_METHODS,
  API_PARAMETER_STYLES,
  API_VALUE_TYPES,
  type ApiEndpoint,
} from '#shared/records/api-endpoint';
import { API_AUTH_TYPES, API_SOURCE_TYPES } from '#shared/records/integration';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

/**
 * The `optional()` is already included, so users of this schema must not expect a value type to be
 * present.
 */
const valueTypeSchema = () => z.enum(API_VALUE_TYPES).optional();

/** A header, a cookie or a parameter. */
export const apiParameterSchema = () =>
  z.object({
    key: z.string().max(500),
    value: z.string().max(100_000),
    required: z.boolean().optional(),
    valueType: valueTypeSchema(),
    description: z.string().max(10_000).optional(),
    style: z.enum(API_PARAMETER_STYLES).optional(),
    explode: z.boolean().optional(),
    allowReserved: z.boolean().optional(),
  });

/**
 * Accepts dotted names such as `data.items` or `items.0`; an empty path, `data..items` and
 * `items[0]` fail the pattern. The second check looks at each segment by itself, so a forbidden
 * key is caught at any depth and not only at the start.
 */
export const apiDataPathSchema = () =>
  z
    .string()
    .max(300)
    .regex(/^[\w-]+(?:\.[\w-]+)*$/, 'Write the names that lead to the data, with dots between.')
    .refine(
      (path) => !path.split('.').some((segment) => unsafeVariableKeys.has(segment)),
      'Data paths may not access prototype properties.',
    );

/** The two ways in which an API pages its lists, field by field. */
export function apiPaginationFields() {
  const parameter = z.string().min(1).max(100);
  // Both kinds of paging stop at these bounds. When they are left out, parsing fills in 20 pages
  // and 10,000 items, the latter being also the most that may be asked for.
  const shared = {
    parameter,
    itemsPath: apiDataPathSchema().optional(),
    maxPages: z.int().min(1).max(50).default(20),
    maxItems: z.int().min(1).max(10_000).default(10_000),
  };
  // Page numbering may start at 0, and starts at 1 when nothing is said. A cursor rule has no such
  // default: `cursorPath` is required, since without it there is nowhere to read the next cursor
  // from.
  return {
    page: {
      type: z.literal('page'),
      ...shared,
      start: z.int().min(0).max(1_000_000).default(1),
      pageSizeParameter: parameter.optional(),
      pageSize: z.int().min(1).max(1000).optional(),
    },
    cursor: { type: z.literal('cursor'), ...shared, cursorPath: apiDataPathSchema() },
  };
}

function apiPaginationSchema() {
  const { page, cursor } = apiPaginationFields();
  // `type` picks the one branch that is checked, so errors concern only that kind of paging.
  // `z.object` drops unknown keys: a `cursorPath` sent with `page` does not survive parsing.
  return z.discriminatedUnion('type', [z.object(page), z.object(cursor)]);
}

function apiEndpointSchema() {
  const parameters = z.array(apiParameterSchema()).optional();
  // The `satisfies` at the end makes compilation fail when the parsed output no longer fits
  // `ApiEndpoint`, while the schema keeps its own precise type.
  return z.object({
    id: z.string(),
    name: z.string(),
    method: z.enum(API_METHODS),
    path: z.string(),
    description: z.string().optional(),
    headers: parameters,
    params: parameters,
    pathParameters: parameters,
    cookies: parameters,
    bodyTemplate: z.string().optional(),
    bodyRequired: z.boolean().optional(),
    bodyType: valueTypeSchema(),
    bodyDescription: z.string().optional(),
    bodyFormat: z.enum(API_BODY_FORMATS).optional(),
    responseShape: z.string().nullish(),
    pagination: apiPaginationSchema().optional(),
  }) satisfies { readonly _output: ApiEndpoint };
}

export const apiSourceTypeSchema = () => z.enum(API_SOURCE_TYPES);

/** An imported API as its editor sends it. What is left out keeps its stored value. */
export const apiIntegrationSchema = () =>
  z.object({
    /** Without one, a connector is added. */
    id: z.string().optional(),
    name: z.string().min(1).max(120),
    category: z.string().min(1).max(80),
    description: z.string().default(''),
    baseUrl: z.string(),
    enabled: z.boolean().optional(),
    authType: z.enum(API_AUTH_TYPES),
    authHeader: z.string().nullish(),
    authQueryParam: z.string().nullish(),
    /** An empty credential keeps the stored one. */
    authValue: z.string().nullish(),
    clearCredential: z.boolean().optional(),
    headers: z.array(apiParameterSchema()).optional(),
    sourceType: apiSourceTypeSchema(),
    sourceUri: z.string().nullish(),
    allowInsecureTls: z.boolean().optional(),
    endpoints: z.array(apiEndpointSchema()),
  });
