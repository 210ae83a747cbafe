/*
 * Builds the zod schema that turns unknown data into a complete manifest. The string rules at the
 * top are shared by the object schemas below them, which come together in manifestFieldsSchema.
 * The exported types are inferred from the schemas, so a changed field changes both at once.
 * Objects with named fields are strict: an unknown key fails the parse instead of being dropped.
 */
import { z } from 'zod';

import { apiDataPathSchema, apiPaginationFields } from '#shared/commands/inputs/api-integration';
import { writeSchemasWith } from '#shared/commands/schema-language';
import { API_METHODS, API_PARAMETER_STYLES, API_VALUE_TYPES } from '#shared/records/api-endpoint';
import { API_AUTH_TYPES } from '#shared/records/integration';

/** The fields of a connector manifest, each with its limits. Forms check what is typed with them too. */

writeSchemasWith(z);

/**
 * The limit counts UTF-16 units, as a string's length does, so an emoji may take two or more.
 */
const text = (most: number) => z.string().max(most);
/**
 * Nothing is trimmed, so a single space counts as filled.
 */
const filled = (most: number) => text(most).min(1, 'This is missing.');
const address = z.url('Write a whole address, as in https://api.example.com.');
/**
 * Exactly three numbers: "1.2" and "1.2.3-beta" both fail.
 */
const version = z.string().regex(/^\d+\.\d+\.\d+$/, 'Write a version as 1.2.3.');
/**
 * The pattern asks for a first letter, so an empty id fails without a minimum length.
 */
const localId = text(80).regex(
  /^[a-z][a-z0-9-]*$/,
  'Begin with a small letter; small letters, digits and "-" may follow.',
);
const headerName = filled(100).regex(/^[A-Za-z0-9-]+$/, 'Use letters, digits and "-" only.');

/** One parameter of an operation. */
const pairSchema = z.strictObject({
  key: filled(100),
  value: text(50_000),
  required: z.boolean().optional(),
  valueType: z.enum(API_VALUE_TYPES).optional(),
  description: text(2000).optional(),
  style: z.enum(API_PARAMETER_STYLES).optional(),
  explode: z.boolean().optional(),
  allowReserved: z.boolean().optional(),
});
/**
 * The limit holds for each list by itself: an operation may have 50 query parameters and 50
 * headers.
 */
const pairs = z.array(pairSchema).max(50);

/**
 * Both kinds of paging come from one call, and the union below tells them apart by "type".
 */
const { page, cursor } = apiPaginationFields();

/**
 * After parsing, "query" and "headers" are lists even when nobody wrote them, while
 * "pathParameters" and "cookies" stay undefined. Code that reads an operation has to allow for
 * both.
 */
const operationSchema = z.strictObject({
  id: localId,
  name: filled(120),
  description: text(1000).default(''),
  method: z.enum(API_METHODS),
  /** Below the base address. */
  path: filled(2000),
  query: pairs.default([]),
  headers: pairs.default([]),
  pathParameters: pairs.optional(),
  cookies: pairs.optional(),
  bodyTemplate: text(100_000).default(''),
  bodyRequired: z.boolean().optional(),
  bodyType: z.enum(API_VALUE_TYPES).optional(),
  bodyDescription: text(2000).optional(),
  pagination: z
    .discriminatedUnion('type', [z.strictObject(page), z.strictObject(cursor)])
    .optional(),
});

/** A sign-in through the browser. Whoever installs the connector brings the client's secret. */
const oauth2ConfigSchema = z.strictObject({
  authorizationUrl: address,
  tokenUrl: address,
  revocationUrl: address.optional(),
  clientId: filled(500),
  scopes: z.array(filled(300)).max(100).default([]),
  extraAuthorizationParams: z.record(z.string(), text(300)).optional(),
});

/**
 * Used by the check and by its message, so the two stay in step.
 */
const MAX_PAYLOAD_PATHS = 20;

/** Lets deliveries of the service start workflows. */
const webhookTriggerSchema = z.strictObject({
  id: localId,
  name: filled(120),
  description: text(1000).default(''),
  /** Where a delivery holds what a trigger reads. */
  payloadPaths: z
    .record(z.string(), apiDataPathSchema())
    .refine(
      (paths) => Object.keys(paths).length <= MAX_PAYLOAD_PATHS,
      `A connector may declare at most ${MAX_PAYLOAD_PATHS} payload paths.`,
    ),
  signature: z.strictObject({
    headerName,
    /** Stands before the digest. */
    prefix: text(40).optional(),
    encoding: z.enum(['hex', 'base64']).default('hex'),
    /** Its value is signed in front of the body. */
    timestampHeader: headerName.optional(),
  }),
});

/**
 * The default status applies to a lifecycle that was given without one. A manifest with no
 * lifecycle has none after parsing either. "supportUntil" may carry an offset, as in
 * 2030-01-01T00:00:00+02:00.
 */
const connectorLifecycleSchema = z.strictObject({
  status: z.enum(['active', 'maintenance', 'deprecated', 'revoked']).default('active'),
  supportUntil: z.iso.datetime({ offset: true }).optional(),
  message: text(1000).optional(),
});

/**
 * The id has to begin with a letter or digit, so "-a" and ".a" fail. At least one affected version
 * is required, and ranges such as "1.x" are not accepted.
 */
const connectorAdvisorySchema = z.strictObject({
  id: text(120).regex(/^[A-Za-z0-9][\w.-]*$/, 'Use letters, digits, ".", "_" and "-" only.'),
  severity: z.enum(['low', 'moderate', 'high', 'critical']),
  /** "*" means every version. */
  affectedVersions: z.array(z.literal('*').or(version)).min(1).max(100),
  fixedVersion: version.optional(),
  summary: filled(1000),
  url: address.optional(),
});

/**
 * Checks the form of a signature alone; the value is not compared with the manifest here.
 */
const signatureSchema = z.strictObject({
  algorithm: z.literal('ed25519'),
  keyId: text(120).regex(/^[\w.-]+$/, 'Use letters, digits, ".", "_" and "-" only.'),
  publicKey: text(2000).min(32),
  value: text(500).regex(/^[A-Za-z0-9+/]+={0,2}$/, 'A signature is written in Base64.'),
});

/**
 * The id needs a separator with something on both sides: "com.example" and "com.my-shop" pass,
 * "example" and "com..example" do not. Each field is checked by itself, so a rule across fields,
 * such as an operation's method being among "permissions.methods", is not settled here. Without
 * "auth" the result holds the type "none", so readers need no check for its absence.
 */
export const manifestFieldsSchema = z.strictObject({
  manifestVersion: z.literal(1),
  /** Stays the same from version to version. */
  id: text(120).regex(
    /^[a-z][a-z0-9]*(?:[.-][a-z0-9]+)+$/,
    'Write at least two names of small letters and digits, with dots between, as in com.example.',
  ),
  version,
  name: filled(120),
  publisher: z.strictObject({ name: filled(120), url: address.optional() }),
  category: filled(80).default('Community Connectors'),
  description: text(2000).default(''),
  baseUrl: address,
  permissions: z.strictObject({
    hosts: z.array(filled(253)).min(1, 'Name the hosts that it calls.').max(10),
    methods: z.array(z.enum(API_METHODS)).min(1, 'Name the request types that it uses.'),
  }),
  auth: z
    .strictObject({
      type: z.enum(API_AUTH_TYPES),
      header: filled(100).optional(),
      queryParam: filled(100).optional(),
      oauth2: oauth2ConfigSchema.optional(),
    })
    .default({ type: 'none' }),
  webhookTrigger: webhookTriggerSchema.optional(),
  lifecycle: connectorLifecycleSchema.optional(),
  advisories: z.array(connectorAdvisorySchema).max(100).default([]),
  signature: signatureSchema.optional(),
  operations: z.array(operationSchema).min(1, 'Add at least one action.').max(100),
});

/** What a publisher says about an API, complete with its defaults. */
export type ConnectorManifest = z.infer<typeof manifestFieldsSchema>;
/**
 * The shape after parsing, so fields with a default are not optional here.
 */
export type ConnectorOperation = z.infer<typeof operationSchema>;
export type ConnectorPair = z.infer<typeof pairSchema>;
