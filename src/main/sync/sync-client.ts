import { hostname } from 'node:os';

import { z } from 'zod';

import { orvaneFetch } from '#node/network/outbound-fetch';
import { SYNC_COLLECTION_IDS, type SyncCollectionId } from '#shared/channels/sync';
import { SYNC_ENCODING, type SealedSnapshot } from '#shared/worker-calls/sync';

import { accountIdentity, credentialFields } from '../core/account';
import { createLogger } from '../core/logger';
import { profileService } from '../core/profiles';
import { readResponseTextCapped } from '../http/read-response';
import { privateCloudAddress } from '../network/cloud-address';

const log = createLogger('auto-sync');

const TIMEOUT_MS = 60_000;
/** For a part of a collection, also over a slow line. */
const PART_TIMEOUT_MS = 5 * 60_000;
/** What is longer goes in parts of this size. */
const CHUNK_BYTES = 4 * 1024 * 1024;
const MOST_CHUNKS = 128;
const MOST_ANSWER_BYTES = 64 * 1024 * 1024;

/** The cloud service cannot be reached, or it refuses. */
export class CloudFailure extends Error {
  override readonly name = 'CloudFailure';
  readonly isOffline: boolean;
  /** Another computer was faster. */
  readonly isOvertaken: boolean;
  constructor(
    message: string,
    {
      isOffline = false,
      isOvertaken = false,
      cause,
    }: ErrorOptions & { isOffline?: boolean; isOvertaken?: boolean } = {},
  ) {
    super(message, { cause });
    this.isOffline = isOffline;
    this.isOvertaken = isOvertaken;
  }
}

const entrySchema = z.object({
  collection: z.enum(SYNC_COLLECTION_IDS),
  revision: z.int().nonnegative(),
  contentHash: z.string(),
  chunkCount: z.int().max(MOST_CHUNKS).nullish(),
});

/** What the cloud service holds of a collection. */
export type ManifestEntry = z.infer<typeof entrySchema>;

export interface Publication {
  readonly collection: SyncCollectionId;
  /** The revision that it follows. Any other that is there by now refuses it. */
  readonly expectedRevision: number;
  /** Of the plain text. */
  readonly contentHash: string;
  readonly sealed: Uint8Array;
}

const answerSchema = z.object({
  success: z.boolean().optional(),
  message: z.string().optional(),
  data: z.unknown().optional(),
});
const keySchema = z.object({ encryptionKey: z.string().nullish() });
const revisionSchema = z.object({ revision: z.int() });
const partSchema = z.object({ payloadBase64: z.base64().nullish() });
const fetchedSchema = partSchema.extend({
  encoding: z.string().nullish(),
  contentHash: z.string(),
});
const forgottenSchema = z.object({ clearedCollections: z.int().nullish() });

/** Speaks with the cloud service for the account whose data is open, and for no other. */
export const syncClient = {
  /** Seals what travels. The service makes another one whenever its copies are removed. */
  async loadKey(signal: AbortSignal): Promise<string> {
    const answer = await post('status', {}, signal);
    const { encryptionKey } = read(keySchema, answer);
    if (encryptionKey) return encryptionKey;
    throw new CloudFailure('The cloud service has no key to seal your data with. Try again later.');
  },

  async manifest(signal: AbortSignal): Promise<Map<SyncCollectionId, ManifestEntry>> {
    const answer = await post('manifest', {}, signal);
    const entries = Array.isArray(answer) ? answer : [];
    // A newer Orvane may keep more in step. What is known and can't be read has not gone, though.
    const known = entries.filter((entry) => SYNC_COLLECTION_IDS.includes(entry?.collection));
    return new Map(read(z.array(entrySchema), known).map((entry) => [entry.collection, entry]));
  },

  /** Answers the revision that is current then. */
  async publish({ sealed, ...publication }: Publication, signal: AbortSignal): Promise<number> {
    const { collection, expectedRevision } = publication;
    const deviceId = accountIdentity.current()?.credential?.machineId;
    const about = { ...publication, encoding: SYNC_ENCODING, deviceId };
    if (sealed.length <= CHUNK_BYTES) {
      const payloadBase64 = Buffer.from(sealed).toString('base64');
      const answer = await post('publish', { ...about, payloadBase64 }, signal);
      return read(revisionSchema, answer).revision;
    }
    const chunkCount = Math.ceil(sealed.length / CHUNK_BYTES);
    for (let index = 0; index < chunkCount; index++) {
      const part = sealed.subarray(index * CHUNK_BYTES, (index + 1) * CHUNK_BYTES);
      const payloadBase64 = Buffer.from(part).toString('base64');
      const targetRevision = expectedRevision + 1;
      await post('publish/chunk', { collection, targetRevision, index, payloadBase64 }, signal);
    }
    log.info('Auto Sync uploaded a large collection in parts.', { collection, chunkCount });
    const size = { payloadBytes: sealed.length, chunkCount };
    const answer = await post('publish/commit', { ...about, ...size }, signal);
    return read(revisionSchema, answer).revision;
  },

  /** Whether it arrived whole, its hash tells. */
  async fetch(
    { collection, chunkCount, contentHash }: ManifestEntry,
    signal: AbortSignal,
  ): Promise<SealedSnapshot> {
    if (!chunkCount || chunkCount <= 1) {
      const answer = read(fetchedSchema, await post('fetch', { collection }, signal));
      const { encoding, contentHash: hash } = answer;
      return { bytes: bytesOf(answer), encoding: encoding ?? '', hash };
    }
    const parts: Buffer[] = [];
    for (let index = 0; index < chunkCount; index++) {
      const answer = await post('fetch/chunk', { collection, index }, signal);
      parts.push(bytesOf(read(partSchema, answer)));
    }
    log.info('Auto Sync downloaded a large collection in parts.', { collection, chunkCount });
    return { bytes: Buffer.concat(parts), encoding: SYNC_ENCODING, hash: contentHash };
  },

  /** Removes all copies of the account, and answers how many there were. */
  async forget(): Promise<number> {
    return read(forgottenSchema, await post('forget', {})).clearedCollections ?? 0;
  },
};

/** The data of an answer, if this version understands it. */
function read<Schema extends z.ZodType>(schema: Schema, answer: unknown): z.infer<Schema> {
  const { data, error } = schema.safeParse(answer);
  if (!error) return data;
  throw new Error(
    'The cloud service sent an answer that this version of Orvane does not understand. Look for an update of Orvane, or try again later.',
    { cause: error },
  );
}

const bytesOf = ({ payloadBase64 }: z.infer<typeof partSchema>): Buffer =>
  Buffer.from(payloadBase64 ?? '', 'base64');

async function post(path: string, fields: object, signal?: AbortSignal): Promise<unknown> {
  const credential = accountIdentity.current()?.credential;
  // The open data belongs to whoever was signed in when it was opened.
  if (!credential || profileService.hasDivergedFromSession()) {
    throw new CloudFailure('Sign in to Orvane to synchronise your profile.');
  }
  const isSmall = ['status', 'manifest', 'forget'].includes(path);
  const limit = AbortSignal.timeout(isSmall ? TIMEOUT_MS : PART_TIMEOUT_MS);
  let response: Response;
  let text: string;
  try {
    response = await orvaneFetch(privateCloudAddress(`/api/v1/desktop/sync/${path}`), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
      body: JSON.stringify({
        ...credentialFields(credential),
        deviceName: hostname(),
        osPlatform: process.platform,
        ...fields,
      }),
      // The credential is for this address alone.
      redirect: 'manual',
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    });
    ({ text } = await readResponseTextCapped(response, MOST_ANSWER_BYTES, { onOverflow: 'throw' }));
  } catch (cause) {
    const message = limit.aborted
      ? 'The cloud service took too long to answer.'
      : cause instanceof Error
        ? cause.message
        : 'The cloud service could not be reached.';
    throw new CloudFailure(message, { isOffline: true, cause });
  }
  const answer = readAnswer(text);
  if (response.ok && answer?.success) return answer.data;
  if (response.status === 401) {
    accountIdentity.refuse(credential);
    throw new CloudFailure('Your sign-in is no longer valid. Sign in to Orvane again.');
  }
  const message = answer?.message || `Sync request failed (${response.status}).`;
  throw new CloudFailure(`${message} [${response.status}]`, {
    isOvertaken: response.status === 409,
  });
}

function readAnswer(text: string): z.infer<typeof answerSchema> | undefined {
  try {
    return answerSchema.safeParse(JSON.parse(text)).data;
  } catch {
    return undefined;
  }
}
