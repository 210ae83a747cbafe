import { Injectable, computed, inject, signal } from '@angular/core';

import { isValidModelName } from '#shared/providers';
import type { ModelCategory } from '#shared/records/local-model';

import { LocalRuntime } from './local-runtime';
import { categoryTabs, filterModels, groupModels, type CategoryChoice } from './model-groups';

/** What a panel shows of the catalogue: search, category and opened groups. It lives as long as the panel. */
@Injectable()
export class ModelListView {
  private readonly runtime = inject(LocalRuntime);
  private readonly chosen = signal<CategoryChoice>('all');
  private readonly expanded = signal<ReadonlySet<ModelCategory>>(new Set());

  readonly search = signal('');
  readonly tabs = computed(() => categoryTabs(this.runtime.catalog()));
  /** A category without models has no tab: then all are shown. */
  readonly choice = computed(() =>
    this.tabs().some(({ id }) => id === this.chosen()) ? this.chosen() : 'all',
  );
  readonly found = computed(() =>
    filterModels(this.runtime.catalog(), this.choice(), this.search()),
  );
  readonly installedCount = computed(
    () => this.found().filter(({ isInstalled }) => isInstalled).length,
  );
  readonly groups = computed(() => groupModels(this.found(), this.expanded()));
  /** What is searched, when a model can be called so. */
  readonly searchedTag = computed(() =>
    isValidModelName(this.search()) ? this.search().trim() : null,
  );

  choose(category: CategoryChoice): void {
    this.chosen.set(category);
  }

  expand(category: ModelCategory): void {
    this.expanded.update((categories) => new Set(categories).add(category));
  }
}
