import type { SyncCollectionId } from '#shared/channels/sync';

/** A stored record: column names to values. */
export type SyncedRow = Readonly<Record<string, string | number | null>> & { readonly id: string };

/** What travels of a collection. */
export interface SyncSnapshot {
  readonly version: 1;
  readonly collection: SyncCollectionId;
  readonly tables: Readonly<Record<string, readonly SyncedRow[]>>;
  /** The texts of specs, by the project's id, a slash and the file's path in the project. */
  readonly files: Readonly<Record<string, string>>;
}

/** A snapshot of this computer's records, as the thread gives it out and takes it back. */
export interface OwnSnapshot {
  /** The JSON text in UTF-8. */
  readonly bytes: Uint8Array;
  readonly hash: string;
  readonly isEmpty: boolean;
  /** The columns of each table here. */
  readonly columns: Readonly<Record<string, readonly string[]>>;
  /** Sentences about what could not travel. */
  readonly left: readonly string[];
}

/** What has to change here so that the records are those of another computer. */
export interface Arrival {
  readonly tables: readonly ArrivingRecords[];
  readonly files: readonly ArrivingFile[];
  /** The hash of the snapshot that there is then. */
  readonly hash: string;
  /** Whether there are no records at all in what came. */
  readonly isEmpty: boolean;
}

export interface ArrivingRecords {
  readonly name: string;
  readonly removed: readonly string[];
  /** New and changed ones, with the columns that this computer knows and shares. */
  readonly rows: readonly SyncedRow[];
}

export interface ArrivingFile {
  readonly projectId: string;
  readonly fileName: string;
  /** The text that it replaces. Null where none was read. */
  readonly before: string | null;
  /** Null for a file that goes. */
  readonly text: string | null;
  /** A spec that is known here whose text could not travel: its file stays. */
  readonly isKnown: boolean;
}

export interface SealedSnapshot {
  readonly bytes: Uint8Array;
  /** Empty for a plain text. */
  readonly encoding: string;
  readonly hash: string;
}

/** What the thread does for the copies that computers keep in step. */
export interface SyncCalls {
  read: {
    readonly input: { readonly filePath: string; readonly collection: SyncCollectionId };
    readonly result: OwnSnapshot;
  };
  seal: {
    readonly input: { readonly bytes: Uint8Array; readonly key: string };
    readonly result: Uint8Array;
  };
  compare: {
    readonly input: {
      readonly own: OwnSnapshot;
      readonly sealed: SealedSnapshot;
      readonly collection: SyncCollectionId;
      readonly key: string;
    };
    readonly result: Arrival;
  };
}

export const SYNC_ENCODING = 'gzip+aes-256-gcm';

export const NOT_INTACT = 'The synchronised data did not arrive intact. It will be retried.';

/** What lies in it is then neither gone nor changed, so its project can't be compared. */
export const folderAway = (name: string, folder: string): Error =>
  new Error(
    `The folder of the project "${name}" is not there: ${folder}. Connect its drive or bring it back, or remove the project from Orvane.`,
  );
