/*
 * Holds the search inputs and the results for them. Typing waits for a pause before it searches,
 * while a direct call searches at once and drops the waiting one. Both begin a new request, and an
 * answer counts only while its request is the latest, so a slow old search cannot overwrite a
 * newer one. The replacer relies on the boolean from `search` to know whether the results belong
 * to the current query.
 */
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import type { WorkspaceSearchHit } from '#shared/records/workspace';

import { failureText } from '../../../../services/failure-text';
import { LatestRequest } from '../../../../services/latest-request';
import { TaskStore } from '../../../../services/task-store';
import { groupHits } from './search-rows';

/** How long nothing is typed before the search begins, in milliseconds. */
const PAUSE = 250;

/** What is searched for in the files of a workspace, and what was found. */
@Injectable()
export class SearchSession {
  private readonly tasks = inject(TaskStore);
  private readonly request = new LatestRequest();
  private pause: ReturnType<typeof setTimeout> | undefined;
  /**
   * Written only in this class. A failed search leaves the earlier results in place, so the error
   * and old hits can be there together.
   */
  private readonly state = {
    results: signal<readonly WorkspaceSearchHit[]>([]),
    loading: signal(false),
    error: signal(''),
    collapsed: signal<ReadonlySet<string>>(new Set()),
  };

  readonly query = signal('');
  readonly replacement = signal('');
  readonly include = signal('');
  readonly exclude = signal('');
  readonly caseSensitive = signal(false);
  readonly wholeWord = signal(false);
  readonly isRegex = signal(false);

  readonly results = this.state.results.asReadonly();
  readonly loading = this.state.loading.asReadonly();
  readonly error = this.state.error.asReadonly();
  /** The files whose lines are hidden. */
  readonly collapsed = this.state.collapsed.asReadonly();
  readonly groups = computed(() => groupHits(this.results()));
  /**
   * Trimmed only for this test: the search sends the query as typed, so spaces around a word still
   * count.
   */
  readonly hasQuery = computed(() => this.query().trim() !== '');

  constructor() {
    // Otherwise a waiting search could still start after its panel is gone.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.pause));
  }

  /** Searches once the user pauses. */
  type(taskId: string, query: string): void {
    this.query.set(query);
    // Makes a search under way outdated at once, so its answer cannot appear under the new query
    // during the pause.
    this.request.begin();
    // Already on during the pause, and off for an empty query, which will not be sent.
    this.state.loading.set(this.hasQuery());
    clearTimeout(this.pause);
    this.pause = setTimeout(() => void this.search(taskId), PAUSE);
  }

  /** Answers whether the results are those of this search. */
  async search(taskId: string): Promise<boolean> {
    // A direct search takes the place of the waiting one, which would only repeat it.
    clearTimeout(this.pause);
    const isLatest = this.request.begin();
    this.state.error.set('');
    // No results is the right answer to an empty query, hence true and no call.
    if (!this.hasQuery()) {
      this.state.results.set([]);
      this.state.loading.set(false);
      return true;
    }
    this.state.loading.set(true);
    try {
      const results = await this.tasks.search(taskId, this.query(), this.options());
      // A newer search or `clear` has taken over; false tells `ReplaceAll.run` to stop.
      if (!isLatest()) return false;
      this.state.results.set(results);
      this.state.collapsed.set(new Set());
      return true;
    } catch (error) {
      if (isLatest()) this.state.error.set(failureText(error, 'The search failed.'));
      return false;
    } finally {
      // An outdated search must not switch off the loading state of the one that followed it.
      if (isLatest()) this.state.loading.set(false);
    }
  }

  /**
   * Blank filters become undefined, so they are not sent as patterns of spaces.
   */
  options() {
    return {
      caseSensitive: this.caseSensitive(),
      isRegex: this.isRegex(),
      wholeWord: this.wholeWord(),
      include: this.include().trim() || undefined,
      exclude: this.exclude().trim() || undefined,
    };
  }

  toggleFile(path: string): void {
    this.state.collapsed.update((paths) => {
      // A signal compares by identity, so the set is copied; changing it in place would not update
      // the rows. `delete` answers false for a path that was not folded, which is then added.
      const next = new Set(paths);
      if (!next.delete(path)) next.add(path);
      return next;
    });
  }

  clear(): void {
    clearTimeout(this.pause);
    // Without a new request, a search still running would fill the results again.
    this.request.begin();
    this.query.set('');
    this.replacement.set('');
    this.state.results.set([]);
    this.state.loading.set(false);
  }
}
