/*
 * Holds two lists of entries, favorites and recents, in signals and copies every change to
 * storage. On creation the stored lists are checked, freed of duplicates and cut to their limits.
 * Entries that callers hand in are shortened and checked before they are taken, and all changes go
 * through one function that sets the signal and writes the same list.
 */
import { Service, type WritableSignal, signal } from '@angular/core';

import { readStored, writeStored } from '../../services/stored-value';
import { type CommandCenterEntry, MAX_DESCRIPTION, isCommandCenterEntry } from './command-entry';

type Entries = readonly CommandCenterEntry[];

const favoriteList = { key: 'orvane:navigation:favorites:v1', limit: 20 };
const recentList = { key: 'orvane:navigation:recents:v1', limit: 12 };

/** What the user pinned and what they opened last, the newest first. Each window reads them once. */
@Service()
export class NavigationPreferencesService {
  /**
   * Writable only in here; the public signals below are read-only views, so no change can miss the
   * storage.
   */
  private readonly state = {
    favorites: signal(readEntries(favoriteList)),
    recents: signal(readEntries(recentList)),
  };

  readonly favorites = this.state.favorites.asReadonly();
  readonly recents = this.state.recents.asReadonly();

  isFavorite(id: string): boolean {
    return this.favorites().some((favorite) => favorite.id === id);
  }

  toggleFavorite(entry: CommandCenterEntry): void {
    const [kept] = storable([entry]);
    // Removing doubles as the test: if it answers true, the entry was a favorite and the toggle is
    // done.
    if (!kept || this.removeFavorite(kept.id)) return;
    keep(favoriteList, this.state.favorites, [kept, ...this.favorites()]);
  }

  /** Answers whether there was such a favorite. */
  removeFavorite(id: string): boolean {
    if (!this.isFavorite(id)) return false;
    keep(favoriteList, this.state.favorites, without(id, this.favorites()));
    return true;
  }

  /** Takes over what has changed of the favorites, such as their names. */
  refreshFavorites(entries: Entries): void {
    const changed = storable(entries.filter(({ id }) => this.isFavorite(id)));
    if (changed.length === 0) return;
    // Goes through the current favorites, not the changed entries, so their order stays.
    const current = this.favorites().map(
      (favorite) => changed.find(({ id }) => id === favorite.id) ?? favorite,
    );
    keep(favoriteList, this.state.favorites, current);
  }

  recordRecent(entry: CommandCenterEntry): void {
    const [kept] = storable([entry]);
    if (!kept) return;
    // An entry opened again moves to the front instead of appearing twice. A new one on a full
    // list makes 13, and the last is dropped.
    keep(recentList, this.state.recents, [kept, ...without(kept.id, this.recents())]);
  }
}

/** The description of a task may be its whole prompt: the lists keep the start of it. */
const storable = (entries: Entries): Entries =>
  entries
    .map((entry) => ({ ...entry, description: entry.description.slice(0, MAX_DESCRIPTION) }))
    .filter(isCommandCenterEntry);

const without = (id: string, entries: Entries): Entries =>
  entries.filter((entry) => entry.id !== id);

function keep(
  { key, limit }: typeof favoriteList,
  list: WritableSignal<Entries>,
  entries: Entries,
): void {
  // The newest stand first, so the cut takes the oldest.
  list.set(entries.slice(0, limit));
  writeStored(key, list());
}

function readEntries({ key, limit }: typeof favoriteList): Entries {
  const stored = readStored(key);
  // Anything but an array counts as an empty list, and one bad entry does not cost the others.
  const entries: Entries = Array.isArray(stored) ? stored.filter(isCommandCenterEntry) : [];
  const first = new Map<string, CommandCenterEntry>();
  // The first of two equal ids wins, being the newer. Cutting comes last, so duplicates take no
  // room from the limit.
  for (const entry of entries) if (!first.has(entry.id)) first.set(entry.id, entry);
  return [...first.values()].slice(0, limit);
}
