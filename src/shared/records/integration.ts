import type { ApiEndpoint } from '#shared/records/api-endpoint';

export type ApiAuthType = 'none' | 'bearer' | 'api-key' | 'basic' | 'oauth2';

/** An imported API, as lists show it. Its credential never leaves the main process. */
export interface ApiIntegration {
  readonly id: string;
  readonly name: string;
  readonly category: string;
  readonly description: string;
  readonly baseUrl: string;
  readonly enabled: boolean;
  readonly authType: ApiAuthType;
  readonly hasCredential: boolean;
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
  readonly config: OAuthClientConfig | null;
  readonly expiresAt: string | null;
  readonly grantedScopes: readonly string[];
  /** Wanted, but not granted. */
  readonly missingScopes: readonly string[];
  readonly hasRefreshToken: boolean;
  readonly lastRefreshAt: string | null;
  readonly reconnectRequired: boolean;
  readonly error: string | null;
}

export interface OAuthClientConfig {
  readonly authorizationUrl: string;
  readonly tokenUrl: string;
  readonly revocationUrl: string | null;
  readonly clientId: string;
  readonly hasClientSecret: boolean;
  readonly scopes: readonly string[];
  readonly extraAuthorizationParams: Readonly<Record<string, string>>;
}
