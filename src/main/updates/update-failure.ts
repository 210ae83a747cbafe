/*
 * Translates whatever went wrong during an update into an error state with a code and a message
 * for the user. A failed request becomes an `UpdateFailure` at once, through `requestFailure`;
 * `describeUpdateFailure` later takes any failure, keeps what such an error says, and matches the
 * text of others against known marks. Both tables fall back to a general message, so a state
 * always results.
 */
import { describeNetworkFailure, type NetworkFailure } from '#node/network/network-failure';
import type { UpdateState } from '#shared/records/update-state';
import { messageOf } from '#shared/errors';

type FailedUpdate = Extract<UpdateState, { status: 'error' }>;

/** A failure that says itself what the user should hear. */
export class UpdateFailure extends Error {
  /**
   * The message is shown to the user unchanged, so it has to be written for them. The technical
   * reason belongs in `cause`.
   */
  constructor(
    readonly code: string,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

const UNAVAILABLE = [
  'NETWORK_UNAVAILABLE',
  'Network unavailable. Check your connection and try again.',
] as const;

/**
 * Partial on purpose: a code without a row gets the general failure in `requestFailure`.
 */
const NETWORK_FAILURES: Partial<Record<NetworkFailure['code'], readonly [string, string]>> = {
  timeout: ['NETWORK_TIMEOUT', 'The update check timed out. Check your connection and try again.'],
  dns: UNAVAILABLE,
  refused: UNAVAILABLE,
  offline: UNAVAILABLE,
};

/** Why the update server gave no answer that counts. */
export function requestFailure(cause: unknown): UpdateFailure {
  const [code, message] = NETWORK_FAILURES[describeNetworkFailure(cause).code] ?? [
    'UPDATE_CHECK_FAILED',
    'Could not check for updates. Try again later.',
  ];
  return new UpdateFailure(code, message, { cause });
}

/** What an updater says when it fails. The first row that fits counts. */
const UPDATER_FAILURES: readonly [marks: RegExp, code: string, message: string][] = [
  [
    /sha512|checksum|hash mismatch|integrity/,
    'UPDATE_INTEGRITY_FAILED',
    'The downloaded update did not pass its integrity check. It was discarded; try downloading it again.',
  ],
  [
    /powershell|execution ?policy|certificate.*null/s,
    'UPDATE_VALIDATION_FAILED',
    'Windows could not validate this update. Nothing was installed. Try again, or contact support if the problem continues.',
  ],
  [
    /err_updater_invalid_signature|not signed by the application owner|publishernames|authenticodesignature|signer certificate/,
    'UPDATE_SIGNATURE_INVALID',
    'The update could not be verified as an authentic Orvane release. It was not installed. Try again, or contact support if the problem continues.',
  ],
  [
    /enospc|no space left|disk.+full/s,
    'INSUFFICIENT_DISK_SPACE',
    'There is not enough free disk space to download the update. Free some space and try again.',
  ],
  [
    /eacces|eperm|permission denied|access is denied/,
    'UPDATE_PERMISSION_DENIED',
    'Orvane could not save or start the update with the current permissions. Close other installers and try again.',
  ],
];

/** The state after a failed download or installation. */
export function classifyUpdaterFailure(failure: unknown): FailedUpdate {
  // `Object` makes even null or undefined something a field can be read from, as anything can be
  // thrown.
  const { code }: { code?: unknown } = Object(failure);
  const ownCode = typeof code === 'string' ? code : '';
  // The marks are written in lower case and rely on this. The code is searched too: an error with
  // code ENOSPC is recognised as a full disk whatever its message says.
  const text = `${ownCode} ${messageOf(failure)}`.toLowerCase();
  const [, knownCode, message] = UPDATER_FAILURES.find(([marks]) => marks.test(text)) ?? [];
  // An unknown failure keeps its own code, if it has one, beside the general message: ECONNRESET
  // stays ECONNRESET.
  return {
    status: 'error',
    code: knownCode ?? (ownCode || 'UNEXPECTED_ERROR'),
    message:
      message ??
      'The update could not be completed. Your current Orvane installation is unchanged; try again later.',
  };
}

/** The state after any failure of an update. */
export function describeUpdateFailure(failure: unknown): FailedUpdate {
  const message = messageOf(failure);
  // Has to come first, since the message of an `UpdateFailure` could also contain words that the
  // checks below look for.
  if (failure instanceof UpdateFailure) return { status: 'error', code: failure.code, message };
  // Catches the errors of `weighRelease`, which all mention the manifest. Any other error with
  // that word ends here too, before the marks of the updater are tried.
  if (/manifest/i.test(message)) return { status: 'error', code: 'INVALID_MANIFEST', message };
  return classifyUpdaterFailure(failure);
}
