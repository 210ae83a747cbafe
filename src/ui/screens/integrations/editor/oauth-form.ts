import type { InputOf } from '#shared/commands/commands';
import type { OAuthPublicConfig } from '#shared/records/integration';

/** The sign-in through the browser, as it is typed. */
export interface OAuthForm {
  readonly authorizationUrl: string;
  readonly tokenUrl: string;
  readonly revocationUrl: string;
  readonly clientId: string;
  readonly clientSecret: string;
  /** One in each line, or with commas and blanks between. */
  readonly scopes: string;
  /** `key=value` in each line. */
  readonly extraParams: string;
}

export const EMPTY_OAUTH_FORM: OAuthForm = {
  authorizationUrl: '',
  tokenUrl: '',
  revocationUrl: '',
  clientId: '',
  clientSecret: '',
  scopes: '',
  extraParams: '',
};

/** The stored secret never comes back. */
export function oauthFormOf(config: OAuthPublicConfig): OAuthForm {
  const { authorizationUrl, tokenUrl, revocationUrl, clientId, scopes } = config;
  return {
    authorizationUrl,
    tokenUrl,
    revocationUrl: revocationUrl ?? '',
    clientId,
    clientSecret: '',
    scopes: scopes.join('\n'),
    extraParams: Object.entries(config.extraAuthorizationParams)
      .map((pair) => pair.join('='))
      .join('\n'),
  };
}

export const scopesOf = (text: string): string[] => [
  ...new Set(text.split(/[\s,]+/).filter(Boolean)),
];

/** Every line that has a name and a value. Of the same name, the last one counts. */
export function paramsOf(text: string): Record<string, string> {
  const pairs = text.split('\n').flatMap((line): [string, string][] => {
    const [, key = '', value = ''] = /^([^=]+)=(.*)$/.exec(line.trim()) ?? [];
    return key.trim() && value.trim() ? [[key.trim(), value.trim()]] : [];
  });
  return Object.fromEntries(pairs);
}

export const isOAuthFormReady = (form: OAuthForm): boolean =>
  [form.authorizationUrl, form.tokenUrl, form.clientId].every((text) => text.trim()) &&
  scopesOf(form.scopes).length > 0;

export function oauthConfigOf(form: OAuthForm): InputOf<'integrations:oauth-configure'>['config'] {
  const clientSecret = form.clientSecret.trim();
  return {
    authorizationUrl: form.authorizationUrl.trim(),
    tokenUrl: form.tokenUrl.trim(),
    revocationUrl: form.revocationUrl.trim() || null,
    clientId: form.clientId.trim(),
    // Left out, the stored one stays.
    ...(clientSecret && { clientSecret }),
    scopes: scopesOf(form.scopes),
    extraAuthorizationParams: paramsOf(form.extraParams),
  };
}
