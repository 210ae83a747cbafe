/*
 * Keeps the user's saved task views in a signal and mirrors them to local storage. The signal is
 * filled from storage once, when the store is created; after that each change builds a new array
 * and goes through `save`, which writes storage first and the signal second. A change that cannot
 * be made throws an error worded for the user, so callers have to catch it.
 */
import { Service, signal } from '@angular/core';

import { readStored } from '../../../services/stored-value';
import type { TaskFilters } from '../list/task-filters';
import {
  MOST_VIEWS,
  type SavedView,
  checkedName,
  normalisedFilters,
  parseViews,
} from './saved-view';

const KEY = 'orvane:tasks:saved-views:v1';

/** The views of the task list that the user keeps. They belong to this computer. */
@Service()
export class TaskSavedViewsStore {
  private readonly state = signal<readonly SavedView[]>(parseViews(readStored(KEY)));

  /** In the order in which they were made. */
  readonly views = this.state.asReadonly();

  create(name: string, filters: TaskFilters): SavedView {
    const views = this.views();
    if (views.length >= MOST_VIEWS) {
      throw new Error(`You can save up to ${MOST_VIEWS} task views.`);
    }
    // One reading of the clock serves both stamps, so a new view has equal `createdAt` and
    // `updatedAt`.
    const time = new Date().toISOString();
    const view = {
      id: newId(),
      name: checkedName(name, views),
      filters: normalisedFilters(filters),
      createdAt: time,
      updatedAt: time,
    };
    this.save([...views, view]);
    return view;
  }

  update(id: string, filters: TaskFilters): SavedView {
    return this.change(id, { filters: normalisedFilters(filters) });
  }

  rename(id: string, name: string): SavedView {
    // The view itself is left out, so that its new name is not checked against its own old one.
    const others = this.views().filter((view) => view.id !== id);
    return this.change(id, { name: checkedName(name, others) });
  }

  remove(id: string): void {
    // An unknown id writes nothing, so removing the same view twice does no more than removing it
    // once.
    if (this.views().some((view) => view.id === id)) {
      this.save(this.views().filter((view) => view.id !== id));
    }
  }

  private change(id: string, changes: Partial<SavedView>): SavedView {
    const known = this.views().find((view) => view.id === id);
    if (!known) throw new Error('The saved task view no longer exists.');
    const changed = { ...known, ...changes, updatedAt: new Date().toISOString() };
    // `known` comes from this same array, so comparing by identity replaces exactly that entry and
    // keeps its place.
    this.save(this.views().map((view) => (view === known ? changed : view)));
    return changed;
  }

  private save(views: readonly SavedView[]): void {
    try {
      localStorage.setItem(KEY, JSON.stringify(views));
    } catch {
      throw new Error('Task views could not be saved because local storage is unavailable.');
    }
    // Reached only when storage took the list. After a failed write the signal still holds the old
    // views, as storage does.
    this.state.set(views);
  }
}

/** Windows of a page that was not loaded securely have no random ids of their own. */
function newId(): string {
  return (
    globalThis.crypto?.randomUUID?.() ??
    `view-${Date.now()}-${Math.random().toString(36).slice(2, 10)}`
  );
}
