import { sendableHeaders } from '#node/network/outbound-fetch';
import { NonRetryableError } from '#shared/errors';
import type { ApiParameter } from '#shared/records/api-endpoint';

import { secretsRepo } from '../../database/repos/secrets-repo';

const SECRET_REFERENCE = /\{\{\s*secrets\.([\w-]+)\s*\}\}/g;

/** The headers that a connector sends with every request, with the user's secrets filled in. */
export function connectorHeaders(
  headers: readonly ApiParameter[],
  secrets?: Readonly<Record<string, string>>,
): Headers {
  let known = secrets;
  const filled = headers.map(({ key, value }) => ({
    key,
    value: value.replace(SECRET_REFERENCE, (_reference, name: string) => {
      known ??= secretsRepo.getAll();
      if (Object.hasOwn(known, name)) return known[name] ?? '';
      throw new NonRetryableError(
        `The header "${key}" of this connector needs the secret "${name}", which is not there. Add it under Secrets, or change the header.`,
      );
    }),
  }));
  return headersOf(filled);
}

/** A later header takes the place of an earlier one with the same name. */
export function headersOf(parameters: readonly ApiParameter[]): Headers {
  const named = parameters.map(({ key, value }) => [key.trim().toLowerCase(), value] as const);
  return sendableHeaders([...new Map(named.filter(([name]) => name))].map(([...pair]) => pair));
}

/** These say how to read and write texts, and nothing about the caller. */
const HARMLESS_HEADERS = ['accept', 'accept-language', 'content-type'];

/** What a connector sends is for its own address. After a redirect elsewhere, only this goes on. */
export const staysWithConnector = (header: string): boolean =>
  !HARMLESS_HEADERS.includes(header.toLowerCase());
