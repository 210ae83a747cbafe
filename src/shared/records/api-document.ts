import type { ToolPermission } from '#shared/connectors/tool-permission';
import type { ApiMethod } from '#shared/records/api-endpoint';
import type { ApiIntegration } from '#shared/records/integration';

/** What the description of an API says: an imported API that is not stored yet. */
export interface ParsedApiDocument extends Pick<
  ApiIntegration,
  'name' | 'description' | 'baseUrl' | 'authType' | 'authHeader' | 'authQueryParam' | 'endpoints'
> {
  readonly sourceType: 'openapi' | 'postman';
  /** The requests whose body is a form, a file or a GraphQL query, which the import leaves out. */
  readonly withoutBody?: readonly string[];
}

/** What an import would create. */
export interface SpecPreview extends Omit<ParsedApiDocument, 'sourceType' | 'withoutBody'> {
  readonly category: string;
  /** The user has to give a key, token or password. */
  readonly requiresCredential: boolean;
  readonly endpointCount: number;
  /** The number of tools that may do each. */
  readonly permissions: Readonly<Record<ToolPermission, number>>;
  readonly tools: readonly SpecPreviewTool[];
  readonly warnings: readonly string[];
}

export interface SpecPreviewTool {
  readonly name: string;
  readonly description: string;
  readonly method: ApiMethod;
  readonly path: string;
  readonly permission: ToolPermission;
  readonly outputShape: string | null;
  readonly requiredArguments: readonly string[];
  readonly optionalArguments: readonly string[];
}

/** What came of one real request to an API. */
export interface ConnectionProbeResult {
  readonly reachable: boolean;
  readonly authorized: boolean;
  readonly status: number | null;
  readonly testedPath: string | null;
  readonly durationMs: number;
  /** A sentence for the user. */
  readonly message: string;
}

/** Where an API lets users sign in, by its own account. */
export interface OAuthDiscoveryResult {
  readonly authorizationUrl: string;
  readonly tokenUrl: string;
  readonly revocationUrl: string | null;
  readonly scopesSupported: readonly string[];
  readonly discoveredFrom: string;
}

/** The answer to a trial call of one endpoint. */
export interface EndpointTestResult {
  readonly ok: boolean;
  readonly status: number;
  readonly statusText: string;
  readonly durationMs: number;
  /** Without its secrets, like the headers. */
  readonly url: string;
  readonly bodyPreview: string;
  readonly bodyTruncated: boolean;
  readonly bodyBytes: number;
  readonly headers: readonly { readonly name: string; readonly value: string }[];
}
