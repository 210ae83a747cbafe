/*
 * Sends the requests that carry secrets to a sign-in provider: for tokens, and to take a grant
 * back. Both go through postToProvider, which tests the address each time and follows no redirect.
 * requestTokens hands a good answer to the parser and turns a bad one into an error, with a class
 * of its own when repeating would not help. Text from the provider is shortened and cleared of
 * control characters before it enters a message.
 */
import { withinTime } from '#node/within-time';
import { parseJson, recordOf } from '#shared/workflow/json-value';

import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import { readResponseTextCapped } from '../../http/read-response';
import { assertOAuthEndpoint } from './client-config';
import {
  clientFields,
  type OAuthClientConfig,
  type OAuthTokenSet,
  parseOAuthTokenResponse,
} from './protocol';

const TIME_LIMIT = {
  ms: 20_000,
  timeoutMessage: 'The sign-in provider did not answer within 20 seconds. Try again.',
};
const MAX_ANSWER_BYTES = 1024 * 1024;

/** The provider itself says no: another attempt changes nothing. */
export class ProviderRefusal extends Error {
  override readonly name = 'ProviderRefusal';
}

/** `what` begins the message of a failure. */
export async function requestTokens(
  { tokenUrl }: Pick<OAuthClientConfig, 'tokenUrl'>,
  body: URLSearchParams,
  what = 'OAuth',
): Promise<OAuthTokenSet> {
  const accept = 'application/json, application/x-www-form-urlencoded';
  // The body is read inside the time limit too, so a provider that sends headers and then stalls
  // is cut off as well.
  const { response, text } = await withinTime(TIME_LIMIT, async (signal) => {
    const answered = await postToProvider(tokenUrl, 'Token URL', accept, body, signal);
    const answer = await readResponseTextCapped(answered, MAX_ANSWER_BYTES, {
      onOverflow: 'throw',
      overflowMessage: () => 'OAuth provider response exceeded the 1 MB safety limit.',
    });
    return { response: answered, text: answer.text };
  });
  const { ok, status, headers } = response;
  if (ok) return parseOAuthTokenResponse(text, headers.get('content-type') ?? 'application/json');

  const detail = providerDetail(text);
  // Status 400 with the code invalid_grant and the description 'Token expired' gives 'OAuth token
  // request failed (HTTP 400: invalid_grant — Token expired).'
  const message = `${what} token request failed (HTTP ${status}${detail && `: ${detail}`}).`;
  // A 4xx status is a final no, apart from 408, 425 and 429, which ask for another try later. A
  // 503 is a plain error too.
  const isRefusal = status >= 400 && status < 500 && ![408, 425, 429].includes(status);
  throw isRefusal ? new ProviderRefusal(message) : new Error(message);
}

/** Takes back what the user granted. */
export async function requestRevocation(
  config: OAuthClientConfig,
  revocationUrl: string,
  { refreshToken, accessToken }: OAuthTokenSet,
): Promise<void> {
  // The refresh token is preferred, because whoever holds it can get new access tokens.
  const body = new URLSearchParams({
    token: refreshToken ?? accessToken,
    ...clientFields(config),
  });
  const response = await withinTime(TIME_LIMIT, (signal) =>
    postToProvider(revocationUrl, 'Revocation URL', 'application/json', body, signal),
  );
  // Only the status matters here, so a failure to discard the body is ignored.
  await response.body?.cancel().catch(() => {});
  if (!response.ok) {
    throw new Error(`OAuth provider rejected revocation (HTTP ${response.status}).`);
  }
}

export function postToProvider(
  address: string,
  label: string,
  accept: string,
  body: URLSearchParams,
  signal = AbortSignal.timeout(TIME_LIMIT.ms),
) {
  // No redirect is allowed, since the body with its code, token or secret would be sent on to an
  // address that was not tested here.
  return fetchWithValidatedRedirects(
    assertOAuthEndpoint(address, label),
    {
      method: 'POST',
      headers: { 'content-type': 'application/x-www-form-urlencoded', accept },
      body: body.toString(),
      signal,
    },
    { label, protocols: ['https:'], maxRedirects: 0, policy: { allowLoopback: false } },
  );
}

/** A code that a provider gives, when it can be shown. */
export const errorCode = (code: string): string =>
  /^[\w.-]{1,80}$/.test(code) ? code : 'provider_error';

function providerDetail(body: string): string {
  // Both fields come from outside and can be of any type; what is not text is left out. Without
  // either, the message shows the status alone.
  const { error, error_description: description } = recordOf(parseJson(body));
  const code = typeof error === 'string' && error ? errorCode(error) : '';
  const text =
    typeof description === 'string'
      ? description
          .replace(/\p{Cc}/gu, ' ')
          .trim()
          .slice(0, 300)
      : '';
  return [code, text].filter(Boolean).join(' — ');
}
