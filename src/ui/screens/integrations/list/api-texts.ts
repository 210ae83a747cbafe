import type { ApiAuthType } from '#shared/records/integration';

/** How an API knows its caller, in a word or two. */
export const AUTH_LABELS: Readonly<Record<ApiAuthType, string>> = {
  none: 'Not needed',
  bearer: 'Bearer token',
  'api-key': 'API key',
  basic: 'Password',
  oauth2: 'Browser sign-in',
};

/** The host of an address, or a dash when it has none. */
export const hostOf = (address: string): string => URL.parse(address)?.host || '—';
