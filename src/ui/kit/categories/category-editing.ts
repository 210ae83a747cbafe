import { type Signal, inject, signal } from '@angular/core';

import { failureText } from '../../services/failure-text';
import { ToastService } from '../../services/toast';

interface Category {
  readonly id: string;
  readonly name: string;
}

/** The categories of one kind of records, and what the user changes about them, one change at a time. */
export abstract class CategoryEditing<Item extends Category = Category> {
  protected readonly toasts = inject(ToastService);

  abstract readonly categories: Signal<readonly Item[]>;
  readonly loading = signal(true);
  readonly loadError = signal('');
  readonly busy = signal(false);

  /** "2 apps" */
  abstract countText(category: Item): string;
  /** Reads the categories, and what is in them. */
  protected abstract read(): Promise<unknown>;
  /** These answer whether it was done. */
  abstract add(text: string): Promise<boolean>;
  abstract rename(category: Item, text: string): Promise<boolean>;
  abstract remove(category: Item): Promise<boolean>;

  async load(): Promise<void> {
    this.loading.set(true);
    this.loadError.set('');
    try {
      await this.read();
    } catch (error) {
      this.loadError.set(failureText(error, 'Try again.'));
      this.toasts.error('Could not load categories', this.loadError());
    } finally {
      this.loading.set(false);
    }
  }

  /** `act` answers what the user is told. A failure is told by its title, with the reason. */
  protected async change(
    failure: string,
    act: () => Promise<readonly [title: string, body?: string]>,
  ): Promise<boolean> {
    const isDone = await this.toasts.once(this.busy, failure, async () => {
      const [title, body] = await act();
      this.toasts.success(title, body);
      return true;
    });
    return isDone ?? false;
  }
}
