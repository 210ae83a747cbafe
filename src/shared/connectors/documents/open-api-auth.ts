/*
 * Picks one way of authenticating from the security schemes of an OpenAPI 3 or Swagger 2 document.
 * Each scheme is reduced to a kind in lower case; the first kind that is known decides, and the
 * answer is `none` when there is no such scheme.
 */
import type { ApiIntegration } from '#shared/records/integration';
import { isRecord, type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';

type DetectedAuth = Pick<ApiIntegration, 'authType' | 'authHeader' | 'authQueryParam'>;

/** How requests authenticate: by the first scheme of the document that we know. */
export function detectOpenApiAuth(document: JsonRecord): DetectedAuth {
  const { securitySchemes } = recordOf(document.components);
  // Swagger 2 keeps its schemes at the top level, and that place is read when `components` holds
  // no record of them.
  const schemes = isRecord(securitySchemes) ? securitySchemes : document.securityDefinitions;
  for (const scheme of Object.values(recordOf(schemes))) {
    const auth = authOf(recordOf(scheme));
    // The nulls come first so that they fill what `authOf` leaves out: `basic` ends with both
    // null.
    if (auth) return { authHeader: null, authQueryParam: null, ...auth };
  }
  return { authType: 'none', authHeader: null, authQueryParam: null };
}

function authOf(
  scheme: JsonRecord,
): (Partial<DetectedAuth> & Pick<DetectedAuth, 'authType'>) | undefined {
  const word = (field: string) => plainText(scheme[field]).toLowerCase();
  const name = plainText(scheme.name).trim();
  // `{ type: 'http', scheme: 'Bearer' }` gives `http bearer`.
  const kind = word('type') === 'http' ? `http ${word('scheme')}` : word('type');
  switch (kind) {
    case 'http bearer':
      return { authType: 'bearer', authHeader: 'Authorization' };
    case 'http basic':
    case 'basic':
      return { authType: 'basic' };
    case 'apikey':
    case 'api-key':
      return word('in') === 'query'
        ? { authType: 'api-key', authQueryParam: name || 'api_key' }
        : { authType: 'api-key', authHeader: name || 'x-api-key' };
    case 'oauth2':
    case 'openidconnect':
      return { authType: 'oauth2', authHeader: 'Authorization' };
    default:
      return undefined;
  }
}
