import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ConnectorCategory } from '#shared/records/app';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';

export const counted = (count: number): string => `${count} connector${count === 1 ? '' : 's'}`;

/** The categories of connectors, and what the user changes about them, one change at a time. */
@Injectable()
export class CategoryEditing {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);

  readonly categories = signal<readonly ConnectorCategory[]>([]);
  private readonly filed = signal<readonly string[]>([]);
  readonly loading = signal(true);
  readonly loadError = signal('');
  readonly busy = signal(false);

  /** How many connectors are in each, by its name. */
  private readonly counts = computed(
    () =>
      new Map(
        [...Map.groupBy(this.filed(), (name) => name)].map(([name, all]) => [name, all.length]),
      ),
  );

  countOf({ name }: ConnectorCategory): number {
    return this.counts().get(name) ?? 0;
  }

  async load(): Promise<void> {
    this.loading.set(true);
    this.loadError.set('');
    try {
      const [categories, integrations] = await Promise.all([
        this.ipc.invoke(IPC.integrations.categoriesList),
        this.ipc.invoke(IPC.integrations.list),
      ]);
      this.categories.set(categories);
      this.filed.set(integrations.map(({ category }) => category));
    } catch (error) {
      this.loadError.set(failureText(error, 'Try again.'));
      this.toasts.error('Could not load categories', this.loadError());
    } finally {
      this.loading.set(false);
    }
  }

  /** Answers whether it was added. */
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
    if (isDefault) return Promise.resolve(false);
    return this.change('Could not set the default', async () => {
      await this.ipc.invoke(IPC.integrations.categoriesMakeDefault, { id });
      return ['Default category set', `Imported APIs will be filed under "${name}".`];
    });
  }

  async remove(category: ConnectorCategory): Promise<boolean> {
    if (this.busy()) return false;
    const { id, name, isDefault } = category;
    if (isDefault) {
      this.toasts.info(
        'This is the default category',
        'Anything you import is filed here. Make another category the default first, or rename this one.',
      );
      return false;
    }
    const count = this.countOf(category);
    const target = this.categories().find((each) => each.isDefault)?.name;
    const place = target ? `"${target}"` : 'the default category';
    const agreed = await this.confirmations.confirm({
      title: `Delete "${name}"?`,
      message:
        count > 0
          ? `${counted(count)} filed here will move to ${place}. Nothing is deleted.`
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

  /** Answers whether it worked. The user is told either way. */
  private async change(
    failure: string,
    act: () => Promise<readonly [title: string, body: string]>,
  ): Promise<boolean> {
    if (this.busy()) return false;
    this.busy.set(true);
    try {
      const [title, body] = await act();
      await this.load();
      this.toasts.success(title, body);
      return true;
    } catch (error) {
      this.toasts.error(failure, failureText(error, 'Try again.'));
      return false;
    } finally {
      this.busy.set(false);
    }
  }
}
