/*
 * Moves the sign-in settings between the manifest and a form of plain strings. authToForm reads
 * them, and applyAuthForm writes a new auth record through changeManifest, which also drops the
 * signature. For OAuth, browserSignInOf decides between leaving the details out and demanding a
 * complete set. An error thrown on the way means no new text is returned, so the caller still has
 * the old one.
 */
import { API_AUTH_TYPES, type ApiAuthType } from '#shared/records/integration';
import { type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';

import { changeManifest, listOf } from './manifest-text';
import { checkPublicHttpsAddress } from './public-address';

export interface AuthForm {
  readonly type: ApiAuthType;
  readonly header: string;
  readonly queryParam: string;
  readonly authorizationUrl: string;
  readonly tokenUrl: string;
  readonly revocationUrl: string;
  readonly clientId: string;
  /** One on each line. */
  readonly scopes: string;
}

const MAX_SCOPES = 100;

export function authToForm(manifest: JsonRecord): AuthForm {
  const auth = recordOf(manifest['auth']);
  const oauth2 = recordOf(auth['oauth2']);
  return {
    type: API_AUTH_TYPES.find((type) => type === auth['type']) ?? 'none',
    header: plainText(auth['header']),
    queryParam: plainText(auth['queryParam']),
    authorizationUrl: plainText(oauth2['authorizationUrl']),
    tokenUrl: plainText(oauth2['tokenUrl']),
    revocationUrl: plainText(oauth2['revocationUrl']),
    clientId: plainText(oauth2['clientId']),
    scopes: listOf(oauth2['scopes']).map(plainText).join('\n'),
  };
}

export const applyAuthForm = (text: string, form: AuthForm): string =>
  changeManifest(text, (manifest) => {
    const { type } = form;
    const header = form.header.trim();
    const queryParam = form.queryParam.trim();
    // For an API key either place is enough, and both may be given. The other types can do
    // without.
    if (type === 'api-key' && !header && !queryParam) {
      throw new Error(
        'An API key has to travel somewhere: name the header or the query parameter that carries it.',
      );
    }
    // The form has no field for these parameters, so they are read before auth is replaced and put
    // back below. They are kept only if the new auth has an oauth2 record too.
    const before = recordOf(recordOf(manifest['auth'])['oauth2'])['extraAuthorizationParams'];
    const oauth2 = type === 'oauth2' ? browserSignInOf(form) : undefined;
    // Built afresh, so settings of the former type do not linger: a header survives for 'bearer'
    // and 'api-key' only, a query parameter for 'api-key' only.
    manifest['auth'] = {
      type,
      ...(header && (type === 'bearer' || type === 'api-key') && { header }),
      ...(queryParam && type === 'api-key' && { queryParam }),
      ...(oauth2 && {
        oauth2: { ...oauth2, ...(before !== undefined && { extraAuthorizationParams: before }) },
      }),
    };
  });

/** Nothing when all of it is left to Orvane. */
function browserSignInOf(form: AuthForm): JsonRecord | undefined {
  const authorizationUrl = form.authorizationUrl.trim();
  const tokenUrl = form.tokenUrl.trim();
  const revocationUrl = form.revocationUrl.trim();
  const clientId = form.clientId.trim();
  const scopes = wordsOf(form.scopes);
  // Scopes are spread in, so an empty list adds nothing, while a single scope is enough to make
  // the sign-in address, token address and app ID required.
  const given = [authorizationUrl, tokenUrl, revocationUrl, clientId, ...scopes];
  if (!given.some(Boolean)) return undefined;
  if (!authorizationUrl) {
    throw new Error(
      'Enter the sign-in address, or clear the other sign-in fields to let Orvane supply them.',
    );
  }
  if (!tokenUrl) {
    throw new Error(
      'Enter the token address, or clear the other sign-in fields to let Orvane supply them.',
    );
  }
  if (!clientId) {
    throw new Error(
      'Enter the app ID this connector signs in with, or clear the other sign-in fields.',
    );
  }
  // Addresses are checked after the required fields, so a blank one gets the message that asks for
  // it and not the one about its format. The revocation address may stay blank.
  checkPublicHttpsAddress(authorizationUrl, 'The sign-in address');
  checkPublicHttpsAddress(tokenUrl, 'The token address');
  if (revocationUrl) checkPublicHttpsAddress(revocationUrl, 'The disconnect address');
  // wordsOf has already removed repeats, so 101 typed scopes with one of them twice count as 100
  // and pass.
  if (scopes.length > MAX_SCOPES) {
    throw new Error(`A connector may request at most ${MAX_SCOPES} permissions.`);
  }
  return { authorizationUrl, tokenUrl, clientId, scopes, ...(revocationUrl && { revocationUrl }) };
}

/** What blanks, commas and lines separate, each once. */
export const wordsOf = (text: string): string[] => [
  ...new Set(text.split(/[\s,]+/).filter(Boolean)),
];
