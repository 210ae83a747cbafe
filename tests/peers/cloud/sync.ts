/*
 * Keeps, for each account, an encryption key, the current copy of each collection and the parts
 * still being uploaded. A small collection arrives whole through publish; a larger one arrives
 * part by part and becomes current with a commit. Both ways end in the same replacement step,
 * which compares revisions so that two computers cannot overwrite each other unnoticed. Fetching
 * reads only what has been made current.
 */
import { randomBytes } from 'node:crypto';

import type { Accounts, CloudAccount } from './accounts';
import { data, Refusal, type Area, type Handler } from './area';

export interface StoredCollection {
  readonly collection: string;
  /**
   * Starts at 1 with the first publication and grows by one with each that follows.
   */
  readonly revision: number;
  readonly contentHash: string;
  readonly encoding: string;
  /**
   * A single buffer after a plain publish, or the parts in order of their index after a commit.
   */
  readonly parts: readonly Buffer[];
}

export interface AccountCopies {
  /**
   * Not readonly, because forgetting the copies puts a new key in its place.
   */
  key: string;
  readonly collections: Map<string, StoredCollection>;
  /** Parts that no commit has made current yet, by collection and revision. */
  readonly uploads: Map<string, Buffer[]>;
}

/** The copies that the user's computers keep in step. */
export function createSync(accounts: Accounts) {
  const copies = new Map<CloudAccount, AccountCopies>();
  // 32 random bytes become 44 characters of base64.
  const newKey = () => randomBytes(32).toString('base64');

  // Makes the entry of an account on first use. Later calls return the same object, so changes
  // made through it last.
  const copiesOf = (account: CloudAccount): AccountCopies => {
    const known = copies.get(account);
    if (known) return known;
    const made = { key: newKey(), collections: new Map(), uploads: new Map() };
    copies.set(account, made);
    return made;
  };
  const copiesFor = (request: Parameters<Handler>[0]) => copiesOf(accounts.of(request));

  /** Only what follows the current revision takes its place. */
  function replace({ collections }: AccountCopies, body: StoredBody, parts: readonly Buffer[]) {
    const { collection, expectedRevision, contentHash, encoding } = body;
    // A collection that is not stored counts as revision 0, so its first publication must expect 0
    // and becomes revision 1.
    const current = collections.get(collection)?.revision ?? 0;
    // If two computers both hold revision 3 and publish, the first makes revision 4. The second
    // still expects 3, meets 4 and gets the 409, with nothing changed.
    if (current !== expectedRevision) {
      throw new Refusal(409, 'Another computer has published this collection meanwhile.');
    }
    const revision = current + 1;
    // The whole entry is replaced, so the hash, the encoding and the parts of one revision stay
    // together.
    collections.set(collection, { collection, revision, contentHash, encoding, parts });
    return data({ revision });
  }

  return {
    copiesOf,
    routes: {
      'POST /api/v1/desktop/sync/status': (request) =>
        data({ encryptionKey: copiesFor(request).key }),

      'POST /api/v1/desktop/sync/manifest': (request) =>
        data(
          [...copiesFor(request).collections.values()].map(
            ({ collection, revision, contentHash, parts }) => ({
              collection,
              revision,
              contentHash,
              chunkCount: parts.length,
            }),
          ),
        ),

      'POST /api/v1/desktop/sync/publish': (request) =>
        replace(copiesFor(request), request.body as StoredBody, [
          Buffer.from(request.body['payloadBase64'], 'base64'),
        ]),

      'POST /api/v1/desktop/sync/publish/chunk': (request) => {
        const { collection, targetRevision, index, payloadBase64 } = request.body;
        const { uploads } = copiesFor(request);
        // The client names the revision it is going to make, and the commit must arrive at the
        // same name from the revision it expects.
        const name = `${collection} ${targetRevision}`;
        const parts = uploads.get(name) ?? [];
        // Placing by index lets parts arrive in any order, and a part sent again replaces its
        // earlier self.
        parts[index] = Buffer.from(payloadBase64, 'base64');
        uploads.set(name, parts);
        return data();
      },

      'POST /api/v1/desktop/sync/publish/commit': (request) => {
        const own = copiesFor(request);
        const { collection, expectedRevision, chunkCount, payloadBytes } = request.body;
        // A commit that expects revision 3 looks for the parts sent for revision 4.
        const name = `${collection} ${expectedRevision + 1}`;
        // Cutting to the announced count drops surplus parts, such as those left by a longer
        // upload for the same revision.
        const parts = (own.uploads.get(name) ?? []).slice(0, chunkCount);
        // The check is on the total size. With no parts uploaded the total is 0, which differs
        // from the size of any payload that has content.
        if (Buffer.concat(parts).length !== payloadBytes)
          throw new Refusal(400, 'Parts are missing.');
        // The parts go before the revisions are compared, so after a 409 they have to be uploaded
        // again.
        own.uploads.delete(name);
        return replace(own, request.body as StoredBody, parts);
      },

      'POST /api/v1/desktop/sync/fetch': (request) => {
        // Gives the first part only. The manifest's chunk count tells a client how many more to
        // ask for by index.
        const { parts, encoding, contentHash } = stored(copiesFor(request), request.body);
        return data({ payloadBase64: parts[0]?.toString('base64'), encoding, contentHash });
      },

      'POST /api/v1/desktop/sync/fetch/chunk': (request) => {
        const { parts } = stored(copiesFor(request), request.body);
        return data({ payloadBase64: parts[request.body['index']]?.toString('base64') });
      },

      'POST /api/v1/desktop/sync/forget': (request) => {
        const own = copiesFor(request);
        // Counted before the clearing, since the map reports 0 afterwards.
        const clearedCollections = own.collections.size;
        own.collections.clear();
        own.key = newKey();
        return data({ clearedCollections });
      },
    },
  } satisfies Area & { copiesOf: unknown };
}

interface StoredBody {
  readonly collection: string;
  readonly expectedRevision: number;
  readonly contentHash: string;
  readonly encoding: string;
}

/**
 * Serves both fetch routes, so an unknown collection gets the same 404 from each.
 */
function stored({ collections }: AccountCopies, body: Readonly<Record<string, unknown>>) {
  const found = collections.get(String(body['collection']));
  if (found) return found;
  throw new Refusal(404, 'There is no copy of this collection.');
}
