/** How deliveries prove who sent them. */
export type SignatureMode =
  | 'url-token'
  | 'generic-sha256'
  | 'github-sha256'
  | 'slack-v0'
  | 'telegram-token'
  | 'discord-ed25519'
  | 'connector-hmac-sha256';

/** Where a signature stands, and what is signed. */
export interface SignatureScheme {
  /**
   * An `hmac` is made with a secret that both sides know, an `ed25519` signature with a key of the
   * sender's own. A `token` is the secret itself.
   */
  readonly proof: 'hmac' | 'ed25519' | 'token';
  /** The header of the signature, in lower case. */
  readonly header: string;
  /** The header of the time in seconds. Deliveries with an old time are refused. */
  readonly timestampHeader?: string;
  /** The service repeats a delivery with a new time. Its own id of the event stands in the body. */
  readonly repeatsWithNewTime?: true;
  /** Stands before the digest. */
  readonly prefix?: string;
  readonly encoding?: 'hex' | 'base64';
  /** What is signed: the body exactly as it came, and what stands before it. */
  readonly signed: (body: string, timestamp: string) => string;
}

interface SignatureModeFacts {
  /** Null when the address alone lets a delivery in. */
  readonly scheme: SignatureScheme | null;
  /** What its secret looks like, and what somebody is told who enters another. */
  readonly secret: { readonly pattern: RegExp; readonly problem: string };
}

const HMAC_SECRET = {
  pattern: /^.{16,}$/s,
  problem: 'Signing secrets must contain at least 16 characters.',
};

export const SIGNATURE_MODES: Readonly<Record<SignatureMode, SignatureModeFacts>> = {
  'url-token': { scheme: null, secret: { pattern: /^/, problem: '' } },
  'generic-sha256': {
    scheme: {
      proof: 'hmac',
      header: 'x-orvane-signature',
      timestampHeader: 'x-orvane-timestamp',
      prefix: 'sha256=',
      signed: (body, timestamp) => `${timestamp}.${body}`,
    },
    secret: HMAC_SECRET,
  },
  'github-sha256': {
    scheme: {
      proof: 'hmac',
      header: 'x-hub-signature-256',
      prefix: 'sha256=',
      signed: (body) => body,
    },
    secret: HMAC_SECRET,
  },
  'slack-v0': {
    scheme: {
      proof: 'hmac',
      header: 'x-slack-signature',
      timestampHeader: 'x-slack-request-timestamp',
      repeatsWithNewTime: true,
      prefix: 'v0=',
      signed: (body, timestamp) => `v0:${timestamp}:${body}`,
    },
    secret: HMAC_SECRET,
  },
  'telegram-token': {
    scheme: {
      proof: 'token',
      header: 'x-telegram-bot-api-secret-token',
      signed: (body) => body,
    },
    secret: {
      pattern: /^[\w-]{1,256}$/,
      problem: 'Telegram webhook secret contains unsupported characters.',
    },
  },
  'discord-ed25519': {
    scheme: {
      proof: 'ed25519',
      header: 'x-signature-ed25519',
      timestampHeader: 'x-signature-timestamp',
      signed: (body, timestamp) => timestamp + body,
    },
    secret: {
      pattern: /^[\da-f]{64}$/i,
      problem: 'Discord application public key must be 64 hexadecimal characters.',
    },
  },
  /** The settings of the trigger name the headers: `connectorScheme` makes them a scheme. */
  'connector-hmac-sha256': { scheme: null, secret: HMAC_SECRET },
};

/** What the settings of a trigger say about the signatures of a connector's service. */
export interface ConnectorSignature {
  readonly headerName: string;
  readonly signaturePrefix?: string;
  readonly encoding?: 'hex' | 'base64';
  readonly timestampHeader?: string;
}

export function connectorScheme({
  headerName,
  signaturePrefix,
  encoding,
  timestampHeader,
}: ConnectorSignature): SignatureScheme {
  return {
    proof: 'hmac',
    header: headerName.toLowerCase(),
    timestampHeader: timestampHeader?.toLowerCase(),
    prefix: signaturePrefix,
    encoding,
    signed: (body, timestamp) => (timestampHeader ? `${timestamp}.${body}` : body),
  };
}

/** How far the time of a delivery may be off, in seconds. */
export const SIGNATURE_TOLERANCE = { least: 30, most: 3600, usual: 300 };
