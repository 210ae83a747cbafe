import { IPC_EVENTS } from '#shared/channels';
import { SYNC_COLLECTION_IDS, type SyncCollectionId, type SyncStatus } from '#shared/channels/sync';
import { messageOf } from '#shared/errors';
import { SYNC_COLLECTIONS } from '#shared/sync/collections';
import type { OwnSnapshot, SyncCalls } from '#shared/worker-calls/sync';

import { recordAudit } from '../audit/audit';
import { accountIdentity } from '../core/account';
import { describeDiskProblem } from '../core/disk-problem';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { profileService } from '../core/profiles';
import { createTurns } from '../core/turns';
import { damagedDatabase, getRawDb } from '../database/client';
import { onTableWritten } from '../database/write-observer';
import { notificationService } from '../notifications/notification-service';
import { WorkThread } from '../workers/work-thread';
import { arrivingFiles } from './arriving-files';
import { decide, hasMoved } from './decide';
import { receive } from './receive';
import { isReceiving } from './write-records';
import { CloudFailure, syncClient, type ManifestEntry } from './sync-client';
import { syncMemory } from './sync-memory';

const log = createLogger('auto-sync');

const SETTLE_MS = 20_000;
const MOST_SETTLE_MS = 2 * 60_000;
const IDLE_MS = 10 * 60_000;
/** Coming back to a window asks the service no more often than this. */
const LOOK_EVERY_MS = 30_000;
/** A timer stands still while the computer sleeps, so long waits are made of parts. */
const PART_MS = 30_000;
const ASLEEP_MS = 10_000;
const FIRST_RETRY_MS = 30_000;
const LAST_RETRY_MS = 15 * 60_000;
const OVERTAKEN_MS = 1000;
const THREAD_TIMEOUT_MS = 5 * 60_000;
/** How often somebody may write while a copy arrives, before it has to wait for the next pass. */
const MOST_TRIES = 5;

const REMOVED =
  'The synchronised copy was removed from another computer, so Auto Sync is off here. Nothing on this computer has changed. Turn Auto Sync on to make a new copy.';

type Manifest = ReadonlyMap<SyncCollectionId, ManifestEntry>;

const COLLECTION_OF_TABLE = new Map(
  SYNC_COLLECTION_IDS.flatMap((id) =>
    SYNC_COLLECTIONS[id].tables.map(({ name }) => [name, id] as const),
  ),
);

/** A little earlier or later, so that many computers do not come back at once. */
export const retryDelay = (attempt: number): number =>
  Math.round(
    Math.min(FIRST_RETRY_MS * 2 ** (attempt - 1), LAST_RETRY_MS) * (0.75 + Math.random() / 2),
  );

/**
 * Keeps the user's records the same on all computers of the account. Nothing is merged: where both
 * sides have changed, the user chooses one.
 */
class AutoSyncService {
  readonly #thread = new WorkThread<SyncCalls>('sync');
  /** Passes, decisions and the end of all copies come one after the other. */
  readonly #inTurn = createTurns();
  /** Ends all that is under way, and is absent while nothing may begin. */
  #session: AbortController | undefined;
  #timer: NodeJS.Timeout | undefined;
  #isRunning = false;
  #attempt = 0;
  #isOffline = false;
  #lastError: string | null = null;
  #lastSyncedAt: string | null = null;
  #lastLookAt = 0;
  readonly #conflicts = new Set<SyncCollectionId>();
  readonly #pending = new Set<SyncCollectionId>();
  #pendingSince: number | undefined;
  /** Counts the writes to each collection. */
  readonly #writes = new Map<SyncCollectionId, number>();
  /** At which count of writes a collection was the same on both sides. */
  readonly #inStep = new Map<SyncCollectionId, number>();
  /** A pass waits for its turn. */
  #isNext = false;
  #hasStarted = false;
  /** What could not travel, so that the log names it once. */
  readonly #left = new Set<string>();

  /** Takes up the profile that is open, for whoever is signed in. It may be called again. */
  start(): void {
    this.stop();
    this.#conflicts.clear();
    this.#clearPending();
    this.#attempt = 0;
    this.#lastError = null;
    this.#lastSyncedAt = null;
    // The window that opens now leaves the first look to the time after the start.
    this.#lastLookAt = Date.now();
    if (!this.#hasStarted) this.#startOnce();
    if (this.#mayRun()) this.#open(SETTLE_MS);
    this.#tell();
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#session?.abort();
    this.#session = undefined;
    this.#isRunning = false;
    this.#inStep.clear();
    this.#thread.end();
  }

  status(): SyncStatus {
    return {
      state: this.#state(),
      enabled: syncMemory.isEnabled(),
      lastSyncedAt: this.#lastSyncedAt,
      lastError: this.#lastError,
      pending: [...this.#pending],
      conflicts: [...this.#conflicts],
    };
  }

  setEnabled(enabled: boolean): SyncStatus {
    syncMemory.setEnabled(enabled);
    recordAudit({ action: enabled ? 'Auto Sync Enabled' : 'Auto Sync Disabled' });
    this.stop();
    if (!enabled) this.#clearPending();
    else if (this.#mayRun()) {
      this.#lastError = null;
      this.#open(0);
      this.markAllDirty();
    }
    return this.#tell();
  }

  /** Compares everything at once. */
  markAllDirty(): void {
    if (!this.#session) return;
    for (const id of SYNC_COLLECTION_IDS) this.#pending.add(id);
    this.#schedule(0);
  }

  /** Somebody comes back to work here: what they did on another computer should be there first. */
  lookAgain(): void {
    if (Date.now() - this.#lastLookAt >= LOOK_EVERY_MS) this.#schedule(0);
  }

  /** Makes one side of a collection that of all computers. */
  async resolveConflict(
    collection: SyncCollectionId,
    keep: 'local' | 'remote',
  ): Promise<SyncStatus> {
    const signal = this.#session?.signal;
    if (!signal) throw new Error('Turn on Auto Sync first, then choose which side to keep.');
    await this.#inTurn('sync', async () => {
      const there = (await syncClient.manifest(signal)).get(collection);
      if (keep === 'local')
        await this.#upload(collection, await this.#read(collection), there, signal);
      else if (there) await this.#download(collection, there, signal);
      else
        throw new Error('There is no other copy of this any more. Keep the one on this computer.');
      this.#conflicts.delete(collection);
    });
    recordAudit({ action: 'Auto Sync Conflict Resolved', newValue: { collection, keep } });
    this.#schedule(0);
    return this.#tell();
  }

  /** Call it before these are cleared here. Other computers keep theirs, unless the user says otherwise. */
  beforeClearing(collections: readonly SyncCollectionId[]): void {
    if (collections.length === 0) return;
    // What a pass still sends would be noted as the state that both sides have.
    this.stop();
    collections.forEach(syncMemory.emptied);
    if (this.#mayRun()) this.#open(SETTLE_MS);
    this.#tell();
  }

  /** Removes the copies from the cloud service. Everything stays on this computer. */
  async forgetRemote(): Promise<SyncStatus> {
    // A pass that went on would bring them back.
    this.stop();
    try {
      const collections = await this.#inTurn('sync', async () => {
        const count = await syncClient.forget();
        syncMemory.forget();
        syncMemory.setEnabled(false);
        return count;
      });
      recordAudit({ action: 'Auto Sync Remote Data Cleared', newValue: { collections } });
    } catch (error) {
      if (this.#mayRun()) this.#open(SETTLE_MS);
      throw error;
    }
    this.#conflicts.clear();
    this.#clearPending();
    this.#lastError = null;
    return this.#tell();
  }

  #startOnce(): void {
    this.#hasStarted = true;
    // What could not be recovered would seem to be deleted.
    if (damagedDatabase()) syncMemory.forget();
    onTableWritten((table) => {
      const collection = COLLECTION_OF_TABLE.get(table);
      if (collection && !isReceiving()) this.#markDirty(collection);
    });
    this.#inTurn('sync', arrivingFiles.finish).catch((error: unknown) =>
      log.error('Specifications from another computer could not be written', { error }),
    );
  }

  #mayRun(): boolean {
    return (
      syncMemory.isEnabled() &&
      accountIdentity.current()?.credential !== undefined &&
      !profileService.hasDivergedFromSession()
    );
  }

  #open(delay: number): void {
    this.#session = new AbortController();
    this.#schedule(delay);
  }

  #markDirty(collection: SyncCollectionId): void {
    this.#writes.set(collection, this.#writesOf(collection) + 1);
    if (!this.#session) return;
    const isNew = !this.#pending.has(collection);
    this.#pending.add(collection);
    this.#pendingSince ??= Date.now();
    const left = this.#pendingSince + MOST_SETTLE_MS - Date.now();
    this.#schedule(Math.max(0, Math.min(SETTLE_MS, left)));
    if (isNew) this.#tell();
  }

  #writesOf(collection: SyncCollectionId): number {
    return this.#writes.get(collection) ?? 0;
  }

  #clearPending(): void {
    this.#pending.clear();
    this.#pendingSince = undefined;
  }

  #schedule(delay: number): void {
    clearTimeout(this.#timer);
    if (!this.#session) return;
    const due = Date.now() + delay;
    const part = Math.min(delay, PART_MS);
    const partEnd = Date.now() + part;
    this.#timer = setTimeout(() => {
      const now = Date.now();
      if (now < due && now < partEnd + ASLEEP_MS) return this.#schedule(due - now);
      if (this.#isNext) return;
      this.#isNext = true;
      void this.#inTurn('sync', () => {
        this.#isNext = false;
        return this.#pass(this.#session?.signal);
      });
    }, part).unref();
  }

  async #pass(signal: AbortSignal | undefined): Promise<void> {
    if (!signal || !this.#mayRun()) return;
    this.#isRunning = true;
    this.#lastLookAt = Date.now();
    this.#pendingSince = undefined;
    const asked = new Set(this.#conflicts);
    try {
      this.#tell();
      await this.#compareAll(signal);
      if (signal.aborted) return;
      this.#attempt = 0;
      this.#isOffline = false;
      this.#lastError = null;
      this.#lastSyncedAt = new Date().toISOString();
      this.#schedule(this.#pending.size > 0 ? SETTLE_MS : IDLE_MS);
    } catch (error) {
      if (!signal.aborted) this.#retryAfter(error);
    }
    // Whoever ended it has told so, and the database may be closed by now.
    if (signal.aborted) return;
    this.#isRunning = false;
    this.#tell();
    const news = [...this.#conflicts].filter((id) => !asked.has(id));
    if (news.length > 0) askForChoice(news);
  }

  #retryAfter(error: unknown): void {
    if (error instanceof CloudFailure && error.isOvertaken && this.#attempt < MOST_TRIES) {
      // What the other computer sent is compared at once, and no failure.
      this.#attempt++;
      return this.#schedule(OVERTAKEN_MS * Math.random());
    }
    this.#lastError = describeDiskProblem(error) ?? (messageOf(error) || 'Sync failed.');
    this.#isOffline = error instanceof CloudFailure && error.isOffline;
    const delay = retryDelay(++this.#attempt);
    log.warn('Auto Sync will retry.', { error, attempt: this.#attempt, delay });
    this.#schedule(delay);
  }

  async #compareAll(signal: AbortSignal): Promise<void> {
    const manifest = await syncClient.manifest(signal);
    if (signal.aborted) return;
    if (manifest.size === 0 && syncMemory.hasAgreements()) return this.#endAfterRemoval();
    let problem: unknown;
    for (const id of SYNC_COLLECTION_IDS) {
      try {
        await this.#compare(id, manifest, signal);
      } catch (error) {
        // What is wrong with one collection here holds up no other.
        if (signal.aborted || error instanceof CloudFailure) throw error;
        log.warn('A collection could not be synchronised.', { collection: id, error });
        problem ??= error;
      }
      if (signal.aborted) return;
    }
    if (problem) throw problem;
  }

  #endAfterRemoval(): void {
    log.info('The synchronised copy was removed from another computer');
    this.stop();
    syncMemory.forget();
    syncMemory.setEnabled(false);
    this.#conflicts.clear();
    this.#clearPending();
    this.#lastError = REMOVED;
    this.#tell();
  }

  async #compare(id: SyncCollectionId, manifest: Manifest, signal: AbortSignal): Promise<void> {
    const there = manifest.get(id);
    const writes = this.#writesOf(id);
    const agreed = syncMemory.agreement(id, there);
    // Specs are files too, which change without a word.
    if (id !== 'projects' && this.#inStep.get(id) === writes && !hasMoved(there, agreed)) {
      this.#pending.delete(id);
      return;
    }
    const here = await this.#read(id);
    if (signal.aborted) return;
    const step = decide(here, there, agreed);
    if (step === 'ask') {
      if (!this.#conflicts.has(id)) {
        log.warn('Auto Sync found a collection changed on two machines.', { collection: id });
      }
      this.#conflicts.add(id);
      if (here.isEmpty) syncMemory.emptied(id);
      return;
    }
    this.#conflicts.delete(id);
    if (step === 'agree' && there) this.#agree(id, there, here.hash);
    if (step === 'upload') await this.#upload(id, here, there, signal);
    if (step === 'download' && there) await this.#download(id, there, signal, here);
    else this.#endAt(id, writes);
  }

  /** Whatever was written since then is still to be sent. */
  #endAt(id: SyncCollectionId, writes: number): void {
    if (this.#writesOf(id) !== writes) return;
    this.#pending.delete(id);
    this.#inStep.set(id, writes);
  }

  #agree(id: SyncCollectionId, { revision, contentHash }: ManifestEntry, ownHash: string): void {
    syncMemory.agree(id, { revision, contentHash, ownHash });
  }

  /** The snapshot becomes the copy of all computers, in place of the one that is there. */
  async #upload(
    id: SyncCollectionId,
    { bytes, hash }: OwnSnapshot,
    there: ManifestEntry | undefined,
    signal: AbortSignal,
  ): Promise<void> {
    const key = await syncClient.loadKey(signal);
    const sealed = await this.#call('seal', { bytes, key });
    signal.throwIfAborted();
    syncMemory.beginSending(id, hash);
    const publication = { collection: id, contentHash: hash, sealed };
    const expectedRevision = there?.revision ?? 0;
    const revision = await syncClient.publish({ ...publication, expectedRevision }, signal);
    this.#agree(id, { collection: id, revision, contentHash: hash }, hash);
  }

  /**
   * The copy from elsewhere takes the place of what is here. `unchanged` is the state that nobody
   * may have touched meanwhile; without it, the user has chosen the copy.
   */
  async #download(
    id: SyncCollectionId,
    there: ManifestEntry,
    signal: AbortSignal,
    unchanged?: OwnSnapshot,
  ): Promise<void> {
    const key = await syncClient.loadKey(signal);
    const sealed = await syncClient.fetch(there, signal);
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      const writes = this.#writesOf(id);
      const own = await this.#read(id);
      if (unchanged && own.hash !== unchanged.hash) return void this.#pending.add(id);
      const arrival = await this.#call('compare', { own, sealed, collection: id, key });
      if (unchanged && arrival.isEmpty && !own.isEmpty) return void this.#conflicts.add(id);
      const isCurrent = () => !signal.aborted && this.#mayRun() && this.#writesOf(id) === writes;
      const rows = await receive(id, arrival, {
        isCurrent,
        alongside: () => this.#agree(id, there, arrival.hash),
      });
      signal.throwIfAborted();
      if (rows === null) continue;
      this.#endAt(id, writes);
      log.info('Auto Sync restored a collection from another machine.', { collection: id, rows });
      eventBus.publish(IPC_EVENTS.syncApplied, { collection: id, rows });
      return;
    }
    this.#pending.add(id);
    if (!unchanged) throw new Error('This is being changed right now. Try again in a moment.');
  }

  async #read(collection: SyncCollectionId): Promise<OwnSnapshot> {
    if (collection === 'projects') await arrivingFiles.finish();
    const { filePath } = getRawDb();
    const snapshot = await this.#call('read', { filePath, collection });
    for (const reason of snapshot.left) {
      if (!this.#left.has(reason)) log.warn(reason);
      this.#left.add(reason);
    }
    return snapshot;
  }

  #call<Name extends keyof SyncCalls>(
    name: Name,
    input: SyncCalls[Name]['input'],
  ): Promise<SyncCalls[Name]['result']> {
    return this.#thread.call(name, input, { timeoutMs: THREAD_TIMEOUT_MS });
  }

  #state(): SyncStatus['state'] {
    if (!this.#mayRun()) return 'off';
    if (this.#conflicts.size > 0) return 'conflict';
    if (this.#isRunning) return 'syncing';
    if (this.#isOffline) return 'offline';
    if (this.#lastError !== null) return 'failed';
    return this.#pending.size > 0 ? 'pending' : 'synced';
  }

  #tell(): SyncStatus {
    const status = this.status();
    eventBus.publish(IPC_EVENTS.syncStatusChanged, status);
    return status;
  }
}

function askForChoice(collections: readonly SyncCollectionId[]): void {
  const labels = collections.map((id) => SYNC_COLLECTIONS[id].label);
  void notificationService.dispatch(['desktop', 'toast'], {
    title: 'Auto Sync needs your decision',
    body: `Changed here and on another computer: ${labels.join(', ')}. They stay as they are until you choose which to keep.`,
    level: 'warning',
    link: { label: 'Choose', path: '/account' },
  });
}

export const autoSyncService = new AutoSyncService();
