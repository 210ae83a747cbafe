/*
 * Turns whatever was thrown while a mailbox was read into one sentence for its owner. The error's
 * code is looked up in a table whose entries are functions, so that host and port are filled in
 * for the server at hand. Without a known code, the server's own answer, the message or the bare
 * code serves as the reason. Both the mailbox test and the poll show the result.
 */
import { plainText, recordOf } from '#shared/workflow/json-value';

import type { EmailTriggerRow } from '../database/repos/email-trigger-repo';

type Server = Pick<EmailTriggerRow, 'host' | 'port'>;

const SILENT = ({ host }: Server) =>
  `The mail server ${host} did not answer in time. Orvane will try again.`;
const BROKEN = ({ host }: Server) =>
  `The connection to the mail server ${host} broke off. Orvane will try again.`;
const CERTIFICATE = ({ host }: Server) =>
  `The mail server ${host} could not prove that it is the right one, so Orvane did not sign in. Check the server's name; a VPN or a virus scanner can be the cause, too.`;

/** What keeps Orvane out of a mailbox, by the code of the error and for the owner of the mailbox. */
const FAILURES: Readonly<Record<string, (server: Server) => string>> = {
  ...codes('ENOTFOUND EAI_AGAIN', ({ host }) => {
    return `The mail server ${host} was not found. Check the internet connection and the server's name.`;
  }),
  ...codes('ENETUNREACH EHOSTUNREACH ENETDOWN', ({ host }) => {
    return `The mail server ${host} cannot be reached. Check the internet connection.`;
  }),
  ...codes('ECONNREFUSED', ({ host, port }) => {
    return `The mail server ${host} takes no connections on port ${port}. Check the server's name and the port.`;
  }),
  ...codes('EPROTO ERR_SSL_WRONG_VERSION_NUMBER', ({ host, port }) => {
    return `The mail server ${host} does not use SSL/TLS on port ${port}. Most servers do on port 993.`;
  }),
  ...codes('ETIMEDOUT ETIMEOUT CONNECT_TIMEOUT GREETING_TIMEOUT UPGRADE_TIMEOUT', SILENT),
  ...codes('ECONNRESET EPIPE NoConnection EConnectionClosed ClosedAfterConnectText', BROKEN),
  ...codes('ClosedAfterConnectTLS', BROKEN),
  ...codes('DEPTH_ZERO_SELF_SIGNED_CERT SELF_SIGNED_CERT_IN_CHAIN CERT_HAS_EXPIRED', CERTIFICATE),
  ...codes('UNABLE_TO_VERIFY_LEAF_SIGNATURE ERR_TLS_CERT_ALTNAME_INVALID', CERTIFICATE),
  ...codes('UNABLE_TO_GET_ISSUER_CERT UNABLE_TO_GET_ISSUER_CERT_LOCALLY', CERTIFICATE),
};

/**
 * Gives several codes one sentence: 'EPROTO ERR_SSL_WRONG_VERSION_NUMBER' yields two keys with the
 * same function. The names must be parted by exactly one space, as a second one would add an entry
 * for the empty name.
 */
function codes(names: string, sentence: (server: Server) => string) {
  return Object.fromEntries(names.split(' ').map((name) => [name, sentence]));
}

/** Why a mailbox could not be read, or why a message started nothing. */
export function describeMailboxFailure(error: unknown, server: Server): string {
  // A text that was thrown is passed on as it stands; a blank one goes through the steps below.
  if (typeof error === 'string' && error.trim()) return error;
  const { responseText, message, code, name, authenticationFailed } = recordOf(error);
  const known = FAILURES[plainText(code)];
  // A known code comes before the sign-in check, so a line that breaks during the sign-in is not
  // blamed on the password.
  if (known) return known(server);
  // "Command failed" is all that the message of a refusal says.
  const reason = plainText(responseText) || plainText(message) || plainText(code);
  if (authenticationFailed === true) {
    return `The mail server did not accept the address and the app password. It says: ${reason}`;
  }
  if (reason) return reason;
  // Last resort for an error without any text: its name still gives a hint, as in "TypeError (no
  // message)".
  return error instanceof Error ? `${plainText(name) || 'Error'} (no message)` : 'Unknown error';
}
