import type {
  ApiAuthType,
  ApiIntegration,
  OAuthConnectionStatus,
} from '#shared/records/integration';

/** What is known of a connector. A field that is left out is not judged. */
export interface ConnectorStatusInput {
  readonly installed?: boolean;
  readonly enabled?: boolean;
  readonly authType?: ApiAuthType;
  /** A key, token or password is stored. */
  readonly hasCredential?: boolean;
  /** Of a browser sign-in; null when nobody could find out. */
  readonly oauthConnected?: boolean | null;
  /** Where an API key goes. */
  readonly authHeader?: string | null;
  readonly authQueryParam?: string | null;
  readonly certification?: string | null;
  readonly updateAvailable?: boolean;
  /** The caller cannot see whether somebody is signed in. */
  readonly credentialStateUnknown?: boolean;
}

export interface ConnectorStatusView {
  readonly status:
    | 'unsupported'
    | 'not-installed'
    | 'disabled'
    | 'installed'
    | 'auth-required'
    | 'update-available'
    | 'ready';
  readonly label: string;
  /** A sentence for the user, or the empty text. */
  readonly detail: string;
  readonly tone: 'danger' | 'muted' | 'ok' | 'warn';
}

interface StatusRule extends ConnectorStatusView {
  readonly holds: (input: ConnectorStatusInput) => boolean;
}

/** The first rule that holds decides. */
const RULES: readonly StatusRule[] = [
  {
    holds: ({ certification }) => certification === 'fail',
    status: 'unsupported',
    label: 'Not safe to use',
    detail: 'Its publisher withdrew this version, or it has an unresolved security advisory.',
    tone: 'danger',
  },
  {
    holds: ({ installed }) => installed === false,
    status: 'not-installed',
    label: 'Not installed',
    detail: '',
    tone: 'muted',
  },
  {
    holds: ({ enabled }) => enabled === false,
    status: 'disabled',
    label: 'Turned off',
    detail:
      'Its capabilities are hidden from the Assistant, workflows and agents until you turn it back on.',
    tone: 'muted',
  },
  {
    holds: ({ credentialStateUnknown }) => credentialStateUnknown === true,
    status: 'installed',
    label: 'Installed',
    detail: 'Check the Connectors page for its sign-in status.',
    tone: 'ok',
  },
  {
    holds: keyHasNoDestination,
    status: 'auth-required',
    label: 'Needs setup',
    detail:
      'Its API key has nowhere to go. Set the header name (for example X-API-Key) or the query parameter name the service expects.',
    tone: 'warn',
  },
  {
    holds: ({ authType, oauthConnected }) => authType === 'oauth2' && oauthConnected === false,
    status: 'auth-required',
    label: 'Needs sign-in',
    detail: 'Connect the account to start using it.',
    tone: 'warn',
  },
  {
    holds: ({ authType = 'none', hasCredential }) =>
      authType !== 'none' && authType !== 'oauth2' && !hasCredential,
    status: 'auth-required',
    label: 'Needs sign-in',
    detail: 'Add the key or token this service expects to start using it.',
    tone: 'warn',
  },
  {
    holds: ({ updateAvailable }) => updateAvailable === true,
    status: 'update-available',
    label: 'Update available',
    detail: 'It works as it is; a newer reviewed version is published.',
    tone: 'warn',
  },
];

const READY: ConnectorStatusView = { status: 'ready', label: 'Ready', detail: '', tone: 'ok' };

/** Whether a connector can be used right now, and what the user is told about it. */
export function connectorStatusFor(input: ConnectorStatusInput): ConnectorStatusView {
  const rule = RULES.find(({ holds }) => holds(input));
  if (!rule) return READY;
  const { holds: _, ...view } = rule;
  return view;
}

export const connectorViewIsUsable = ({ status }: Pick<ConnectorStatusView, 'status'>): boolean =>
  status === 'ready' || status === 'update-available';

function keyHasNoDestination(input: ConnectorStatusInput): boolean {
  const { authType, authHeader, authQueryParam } = input;
  const isKnown = authHeader !== undefined || authQueryParam !== undefined;
  return authType === 'api-key' && isKnown && !authHeader?.trim() && !authQueryParam?.trim();
}

/**
 * Null when the sign-in's state is not known, which blocks nothing. An attempt that failed or is under
 * way takes nothing from a sign-in that still holds.
 */
export function oauthConnectedFromStatus(status: OAuthConnectionStatus | null): boolean | null {
  if (!status) return null;
  const { state, hasRefreshToken, lastRefreshAt, reconnectRequired } = status;
  switch (state) {
    case 'connected':
    case 'expiring':
      return true;
    case 'expired':
      return hasRefreshToken;
    case 'connecting':
    case 'error':
      return lastRefreshAt !== null && !reconnectRequired;
    case 'not-configured':
    case 'disconnected':
      return false;
  }
}

/** What is known of an imported API, in a window or in the main process. */
export function apiIntegrationStatusInput(
  integration: Pick<ApiIntegration, 'enabled' | 'authType' | 'authHeader' | 'authQueryParam'> & {
    readonly hasCredential?: boolean;
    readonly authValue: string | null;
  },
  signIn: OAuthConnectionStatus | null,
): ConnectorStatusInput {
  const { enabled, authType, authHeader, authQueryParam, hasCredential, authValue } = integration;
  return {
    installed: true,
    enabled,
    authType,
    hasCredential: hasCredential ?? Boolean(authValue?.trim()),
    oauthConnected: authType === 'oauth2' ? oauthConnectedFromStatus(signIn) : null,
    authHeader,
    authQueryParam,
  };
}
