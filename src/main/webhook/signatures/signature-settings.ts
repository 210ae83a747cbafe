/*
 * Keeps, for each trigger, how its deliveries are verified, as one encrypted JSON text in the
 * settings. Input is checked and normalized before it is written, and the stored text is checked
 * again whenever it is read, against the modes that the provider has now. Reading throws on
 * unusable settings, so they are not mistaken for absent ones; the secret and status lookups build
 * on it and turn that failure into undefined or an unconfigured status.
 */
import type { WebhookProvider, WebhookSecurityStatus } from '#shared/records/webhook';
import {
  SIGNATURE_MODES,
  SIGNATURE_TOLERANCE,
  type SignatureMode,
} from '#shared/triggers/signature-modes';
import { WEBHOOK_SERVICES } from '#shared/triggers/webhook-services';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { decryptSecret, encryptSecret } from '../../core/crypto';
import { settingsRepo } from '../../database/repos/settings-repo';
import type { WebhookSecurityConfig } from './verify-signature';

/** What somebody enters about the signatures of a trigger. */
export interface SecurityInput extends Partial<Omit<WebhookSecurityConfig, 'secret'>> {
  /**
   * Required even for url-token, where an empty text is accepted.
   */
  readonly secret: string;
}

const HEADER_NAME = /^[a-z\d-]{1,100}$/i;
const MAX_PREFIX = 40;

const keyOf = (triggerId: string) => `webhook.security.v1.${triggerId}`;

/** How each trigger checks who sent a delivery, sealed with the key of this machine. */
export const signatureSettings = {
  /** Null when nobody has set any. Fails when there are some that cannot be used. */
  read(triggerId: string, provider: WebhookProvider): WebhookSecurityConfig | null {
    const sealed = settingsRepo.get(keyOf(triggerId));
    if (sealed === undefined) return null;
    const config = parseJson(decryptSecret(sealed));
    // The shape is checked first, because the lookup in the provider's modes relies on a known
    // mode. A well-formed mode that this provider does not list is refused too.
    if (!isConfig(config) || !WEBHOOK_SERVICES[provider].modes.includes(config.mode)) {
      throw new Error('Webhook signature configuration is invalid.');
    }
    return config;
  },

  /** The secret in use, unless there is none that can be read. */
  secret(triggerId: string, provider: WebhookProvider): string | undefined {
    try {
      // A url-token configuration may hold an empty secret, which becomes undefined here.
      return signatureSettings.read(triggerId, provider)?.secret || undefined;
    } catch {
      return undefined;
    }
  },

  status(triggerId: string, provider: WebhookProvider): WebhookSecurityStatus {
    const usual = WEBHOOK_SERVICES[provider].modes[0];
    const status = { triggerId, mode: usual, toleranceSeconds: SIGNATURE_TOLERANCE.usual };
    try {
      const config = signatureSettings.read(triggerId, provider);
      // With nothing stored, a provider whose first mode is url-token already counts as
      // configured, since that mode needs no secret. Any other provider has to be set up first.
      if (!config) return { ...status, configured: usual === 'url-token' };
      const { mode, toleranceSeconds } = config;
      return { triggerId, mode, configured: true, toleranceSeconds };
    } catch {
      return { ...status, configured: false };
    }
  },

  /** Fails with a sentence for the user, and then stores nothing. */
  configure(
    triggerId: string,
    provider: WebhookProvider,
    input: SecurityInput,
  ): WebhookSecurityStatus {
    const { modes } = WEBHOOK_SERVICES[provider];
    const { mode = modes[0] } = input;
    if (!modes.includes(mode)) {
      throw new Error(`Signature mode ${mode} is not valid for ${provider}.`);
    }
    // All checks run while this object is built, so one that throws leaves the earlier settings in
    // place. Header fields are kept for connector-hmac-sha256 alone and dropped for other modes.
    const config: WebhookSecurityConfig = {
      mode,
      secret: checkedSecret(mode, input.secret.trim()),
      toleranceSeconds: normalizeTolerance(input.toleranceSeconds),
      ...(mode === 'connector-hmac-sha256' && checkedHeaders(input)),
    };
    settingsRepo.set(keyOf(triggerId), encryptSecret(JSON.stringify(config)));
    return signatureSettings.status(triggerId, provider);
  },

  remove: (triggerId: string): void => settingsRepo.remove(keyOf(triggerId)),
};

function isConfig(value: unknown): value is WebhookSecurityConfig {
  if (!isRecord(value)) return false;
  const { mode, secret } = value;
  // Only own keys count, so an inherited name such as "toString" does not pass as a mode.
  if (typeof mode !== 'string' || !Object.hasOwn(SIGNATURE_MODES, mode)) return false;
  return mode === 'url-token' || (typeof secret === 'string' && secret !== '');
}

function checkedSecret(mode: SignatureMode, secret: string): string {
  // Returns before the pattern lookup, so this secret may be empty or have any form.
  if (mode === 'url-token') return secret;
  if (!secret) throw new Error('Signing secret or public key is required.');
  const { pattern, problem } = SIGNATURE_MODES[mode].secret;
  if (!pattern.test(secret)) throw new Error(problem);
  return secret;
}

function checkedHeaders({
  headerName = '',
  signaturePrefix,
  encoding,
  timestampHeader = '',
}: SecurityInput): Partial<WebhookSecurityConfig> {
  const [header, time] = [headerName.trim(), timestampHeader.trim()];
  if (!HEADER_NAME.test(header)) {
    throw new Error('A valid signature header name is required for this mode.');
  }
  if (time && !HEADER_NAME.test(time)) throw new Error('The timestamp header name is invalid.');
  // Any encoding but base64, including a missing one, becomes hex. The prefix is cut to 40
  // characters but not trimmed, so a space in it survives.
  return {
    headerName: header,
    encoding: encoding === 'base64' ? 'base64' : 'hex',
    ...(signaturePrefix && { signaturePrefix: signaturePrefix.slice(0, MAX_PREFIX) }),
    ...(time && { timestampHeader: time }),
  };
}

function normalizeTolerance(seconds: number = SIGNATURE_TOLERANCE.usual): number {
  const { least, most } = SIGNATURE_TOLERANCE;
  // Rounds before limiting: 299.6 becomes 300, then is raised or lowered only if it lies outside
  // the bounds.
  return Math.min(Math.max(Math.round(seconds), least), most);
}
