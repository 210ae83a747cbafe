/*
 * Keeps the wording of sync states, conflict questions, collection names and times in one place,
 * apart from the logic that picks among them. The lookups are keyed by the shared types, so most
 * gaps show up when compiling.
 */
import type { SyncCollectionId, SyncStatus } from '#shared/channels/sync';
import { SYNC_COLLECTIONS } from '#shared/sync/collections';

import { momentText } from '../../../kit/time/moment-text';

/**
 * `tone` is a CSS class name, or '' for a state that gets no colour.
 */
interface StateLook {
  readonly label: string;
  readonly tone: string;
}

/**
 * The record type demands an entry for each state, so a state added to `SyncStatus` does not
 * compile until it has a look here.
 */
export const SYNC_STATES: Readonly<Record<SyncStatus['state'], StateLook>> = {
  off: { label: 'Off', tone: '' },
  synced: { label: 'Up to date', tone: 'qx-tone-success' },
  syncing: { label: 'Syncing…', tone: 'qx-tone-info' },
  pending: { label: 'Waiting to sync', tone: '' },
  offline: { label: 'Offline — will sync later', tone: '' },
  conflict: { label: 'Needs your decision', tone: 'qx-tone-warning' },
  failed: { label: 'Last sync failed', tone: 'qx-tone-warning' },
};

/** What to ask before one of two copies replaces the other. */
export const CONFLICT_QUESTIONS = {
  // The key names the copy that is kept: here the stored one is overwritten.
  local: (label: string) => ({
    title: `Keep this device's ${label}?`,
    message: `The copy stored by Orvane will be replaced with the ${label} on this device. What only the other copy has is deleted, on your other devices too.`,
  }),
  remote: (label: string) => ({
    title: `Use the synced ${label}?`,
    message: `The ${label} on this device will be replaced with the copy stored by Orvane. What only this device has is deleted.`,
  }),
};

/**
 * Taken from the keys above, so the sides and their questions cannot drift apart; the same value
 * is sent as `keep`.
 */
export type ConflictSide = keyof typeof CONFLICT_QUESTIONS;

/** A newer version on another computer may keep more in step than this one knows. */
export const collectionLabel = (id: SyncCollectionId): string =>
  Object.hasOwn(SYNC_COLLECTIONS, id) ? SYNC_COLLECTIONS[id].label : id;

export function lastSyncedText(time: string | null | undefined): string {
  // An empty text, as for a time that is not there, means that no sync is on record.
  const text = momentText(time, 'moment');
  return text ? `Last synced ${text}` : 'Not synced yet';
}
