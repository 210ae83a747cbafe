/*
 * Keeps the list of connector categories and carries out each change to it over IPC. The data
 * comes from two lists, the categories and the connectors, and the counts are derived from the
 * second by category name. Adding, renaming, choosing a default and deleting each pass an action
 * to change(), which runs it through the base class and then loads both lists again. An action
 * returns the title and text of the news to tell. A promise of false means that nothing was
 * changed.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ConnectorCategory } from '#shared/records/app';
import { counted } from '#shared/text/counted';

import { CategoryEditing } from '../../../kit/categories/category-editing';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { IpcClient } from '../../../services/ipc-client';

/** The categories of connectors, one of which takes what is imported. */
@Injectable()
export class ConnectorCategoryEditing extends CategoryEditing<ConnectorCategory> {
  private readonly ipc = inject(IpcClient);
  private readonly confirmations = inject(ConfirmService);

  readonly categories = signal<readonly ConnectorCategory[]>([]);
  /**
   * One category name for each connector, repeats included: two connectors under "Sales" give
   * "Sales" twice.
   */
  private readonly filed = signal<readonly string[]>([]);

  /** How many connectors are in each, by its name. */
  private readonly counts = computed(
    () =>
      new Map(
        [...Map.groupBy(this.filed(), (name) => name)].map(([name, all]) => [name, all.length]),
      ),
  );

  /**
   * Connectors name their category by its text, not by its id, and the match is exact: "sales"
   * does not count towards "Sales". A category that no connector names has no entry in the map,
   * hence the 0.
   */
  private countOf({ name }: ConnectorCategory): number {
    return this.counts().get(name) ?? 0;
  }

  countText(category: ConnectorCategory): string {
    return counted(this.countOf(category), 'connector');
  }

  protected async read(): Promise<void> {
    // Both answers are awaited before either signal is set, so a failure of one leaves the old
    // categories and the old counts together.
    const [categories, integrations] = await Promise.all([
      this.ipc.invoke(IPC.integrations.categoriesList),
      this.ipc.invoke(IPC.integrations.list),
    ]);
    this.categories.set(categories);
    this.filed.set(integrations.map(({ category }) => category));
  }

  add(text: string): Promise<boolean> {
    const name = text.trim();
    if (!name) return Promise.resolve(false);
    return this.change('Could not add category', async () => {
      await this.ipc.invoke(IPC.integrations.categoriesCreate, { name });
      return ['Category added', `"${name}" is now available.`];
    });
  }

  rename({ id }: ConnectorCategory, text: string): Promise<boolean> {
    const name = text.trim();
    if (!name) return Promise.resolve(false);
    return this.change('Could not rename category', async () => {
      await this.ipc.invoke(IPC.integrations.categoriesUpdate, { id, name });
      return ['Category renamed', 'Connectors filed under it moved with it.'];
    });
  }

  makeDefault({ id, name, isDefault }: ConnectorCategory): Promise<boolean> {
    // The default is already where it should be, so no call is made and no news told.
    if (isDefault) return Promise.resolve(false);
    return this.change('Could not set the default', async () => {
      await this.ipc.invoke(IPC.integrations.categoriesMakeDefault, { id });
      return ['Default category set', `Imported APIs will be filed under "${name}".`];
    });
  }

  async remove(category: ConnectorCategory): Promise<boolean> {
    if (this.busy()) return false;
    const { id, name, isDefault } = category;
    // The connectors of a deleted category need somewhere to go, so the default is refused before
    // any question is asked.
    if (isDefault) {
      this.toasts.info(
        'This is the default category',
        'Anything you import is filed here. Make another category the default first, or rename this one.',
      );
      return false;
    }
    // Taken before the question, so the news afterwards gives the same place as the dialog did,
    // even if the lists change while it is open.
    const count = this.countOf(category);
    const target = this.categories().find((each) => each.isDefault)?.name;
    const place = target ? `"${target}"` : 'the default category';
    const agreed = await this.confirmations.confirm({
      title: `Delete "${name}"?`,
      message:
        count > 0
          ? `${counted(count, 'connector')} filed here will move to ${place}. Nothing is deleted.`
          : 'This category is empty.',
      confirmText: 'Delete category',
      danger: true,
    });
    if (!agreed) return false;
    return this.change('Could not delete category', async () => {
      await this.ipc.invoke(IPC.integrations.categoriesDelete, { id });
      return ['Category deleted', count > 0 ? `Its connectors moved to ${place}.` : ''];
    });
  }

  /** Connectors may have moved along. */
  protected override change(...change: Parameters<CategoryEditing['change']>): Promise<boolean> {
    const [failure, act] = change;
    // Reloads only after the action succeeded; if it throws, load() is not reached and the lists
    // stay as they were.
    return super.change(failure, async () => {
      const news = await act();
      await this.load();
      return news;
    });
  }
}
