/*
 * Adapts the shared category editing to apps: it says how categories are read, added, renamed and
 * removed, and how many apps use them. The categories and apps stay in the store, so the counts
 * follow its signals. Changes go through the inherited change(), which gets a title for failure
 * and a task that returns the words for success.
 */
import { Injectable, computed, inject } from '@angular/core';

import type { AppCategory } from '#shared/records/app';
import { counted } from '#shared/text/counted';

import { CategoryEditing } from '../../../kit/categories/category-editing';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { AppStore } from '../../../services/app-store';

/** The categories of apps, oldest first. */
@Injectable()
export class AppCategoryEditing extends CategoryEditing<AppCategory> {
  private readonly store = inject(AppStore);
  private readonly confirmations = inject(ConfirmService);

  readonly categories = this.store.categories;
  /** How many apps are in each, by its id. */
  private readonly counts = computed(() => {
    const counts = new Map<string, number>();
    for (const { category } of this.store.apps()) {
      // Apps without a category are left out. For the categories a, none, a the map holds only a
      // with 2.
      if (category) counts.set(category, (counts.get(category) ?? 0) + 1);
    }
    return counts;
  });

  countText({ id }: AppCategory): string {
    // A category without apps is not in the map, hence the 0.
    return counted(this.counts().get(id) ?? 0, 'app');
  }

  protected read(): Promise<void> {
    return this.store.loadAll();
  }

  add(text: string): Promise<boolean> {
    // Trimmed before the check, so a name of nothing but spaces is refused without reaching the
    // store.
    const name = text.trim();
    if (!name) return Promise.resolve(false);
    return this.change('Failed to Add', async () => {
      await this.store.createCategory(name);
      return ['Category Added', `"${name}" is now available.`];
    });
  }

  rename({ id }: AppCategory, text: string): Promise<boolean> {
    const name = text.trim();
    if (!name) return Promise.resolve(false);
    return this.change('Failed to Update', async () => {
      await this.store.updateCategory(id, name);
      return ['Category Updated'];
    });
  }

  async remove({ id, name }: AppCategory): Promise<boolean> {
    // Checked before asking, so that no question comes up while another change is under way.
    if (this.busy()) return false;
    // Counted before the question, as the warning depends on it: with apps in the category the
    // user is told that they lose it.
    const count = this.counts().get(id) ?? 0;
    const agreed = await this.confirmations.confirm({
      title: 'Delete category?',
      message:
        count > 0
          ? `"${name}" is used by ${counted(count, 'app')}. Deleting it will clear their category.`
          : `"${name}" will be permanently deleted.`,
      confirmText: 'Delete',
      danger: true,
    });
    // Declining gives false, just as an empty name does in add().
    if (!agreed) return false;
    return this.change('Failed to Delete', async () => {
      await this.store.deleteCategory(id);
      return ['Category Deleted'];
    });
  }
}
