import type { OAuthForm } from '../oauth-form';

/** A provider that many APIs sign in with: where to register, and where users sign in. */
export interface OAuthProvider {
  readonly providerName: string;
  /** The end of the API's host. */
  readonly hosts: readonly string[];
  /** Where an app is registered. */
  readonly url: string;
  readonly label: string;
  readonly scopesHint?: string;
  readonly form: Partial<OAuthForm>;
}

const PROVIDERS: readonly OAuthProvider[] = [
  {
    providerName: 'Google',
    hosts: ['googleapis.com'],
    url: 'https://console.cloud.google.com/apis/credentials',
    label: 'Google Cloud credentials',
    scopesHint:
      'Scopes are whole addresses, such as https://www.googleapis.com/auth/calendar.readonly.',
    form: {
      authorizationUrl: 'https://accounts.google.com/o/oauth2/v2/auth',
      tokenUrl: 'https://oauth2.googleapis.com/token',
      revocationUrl: 'https://oauth2.googleapis.com/revoke',
      extraParams: 'access_type=offline\nprompt=consent',
    },
  },
  {
    providerName: 'Microsoft',
    hosts: ['graph.microsoft.com'],
    url: 'https://entra.microsoft.com/#view/Microsoft_AAD_RegisteredApps/ApplicationsListBlade',
    label: 'Microsoft Entra app registrations',
    scopesHint: 'Add offline_access, so that you stay signed in.',
    form: {
      authorizationUrl: 'https://login.microsoftonline.com/common/oauth2/v2.0/authorize',
      tokenUrl: 'https://login.microsoftonline.com/common/oauth2/v2.0/token',
      scopes: 'offline_access\nUser.Read',
    },
  },
  {
    providerName: 'GitHub',
    hosts: ['api.github.com'],
    url: 'https://github.com/settings/developers',
    label: 'GitHub developer settings',
    form: {
      authorizationUrl: 'https://github.com/login/oauth/authorize',
      tokenUrl: 'https://github.com/login/oauth/access_token',
    },
  },
];

/** The provider of the API at that address, if it is a known one. */
export function oauthProviderOf(baseUrl: string): OAuthProvider | undefined {
  const host = URL.parse(baseUrl)?.hostname ?? '';
  return PROVIDERS.find(({ hosts }) =>
    hosts.some((known) => host === known || host.endsWith(`.${known}`)),
  );
}
