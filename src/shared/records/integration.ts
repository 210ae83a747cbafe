import type { ApiEndpoint, ApiParameter } from '#shared/records/api-endpoint';

export const API_AUTH_TYPES = ['none', 'bearer', 'api-key', 'basic', 'oauth2'] as const;
export type ApiAuthType = (typeof API_AUTH_TYPES)[number];

export const API_SOURCE_TYPES = [
  'manual',
  'openapi',
  'swagger',
  'postman',
  'api-docs',
  'connector-sdk',
] as const;
export type ApiSourceType = (typeof API_SOURCE_TYPES)[number];

/** An imported API, as windows get it. Its credential never leaves the main process. */
export interface ApiIntegration {
  readonly id: string;
  readonly name: string;
  readonly category: string;
  readonly description: string;
  readonly baseUrl: string;
  readonly enabled: boolean;
  readonly authType: ApiAuthType;
  /** Which header, or which part of the query, carries the credential. */
  readonly authHeader: string | null;
  readonly authQueryParam: string | null;
  readonly authValue: null;
  readonly hasCredential: boolean;
  /** Sent with every request. */
  readonly headers: readonly ApiParameter[];
  readonly sourceType: ApiSourceType;
  readonly sourceUri: string | null;
  readonly allowInsecureTls: boolean;
  readonly endpoints: readonly ApiEndpoint[];
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** Which imported API an installed connector became. */
export interface ConnectorInstallation {
  readonly connectorId: string;
  readonly integrationId: string;
}

/** How the sign-in to an API stands that the user grants in the browser. */
export interface OAuthConnectionStatus {
  readonly integrationId: string;
  readonly state:
    | 'not-configured'
    | 'connecting'
    | 'error'
    | 'disconnected'
    | 'connected'
    /** Within 10 minutes. */
    | 'expiring'
    | 'expired';
  readonly configured: boolean;
  readonly config: OAuthPublicConfig | null;
  readonly expiresAt: string | null;
  readonly grantedScopes: readonly string[];
  /** Wanted, but not granted. */
  readonly missingScopes: readonly string[];
  readonly hasRefreshToken: boolean;
  readonly lastRefreshAt: string | null;
  readonly reconnectRequired: boolean;
  readonly error: string | null;
}

export interface OAuthPublicConfig {
  readonly authorizationUrl: string;
  readonly tokenUrl: string;
  readonly revocationUrl: string | null;
  readonly clientId: string;
  readonly hasClientSecret: boolean;
  readonly scopes: readonly string[];
  readonly extraAuthorizationParams: Readonly<Record<string, string>>;
}
