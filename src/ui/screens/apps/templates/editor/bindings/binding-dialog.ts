/*
 * Lists the tokens that can stand between braces in a template and hands back the picked one,
 * braces included, as the result of the dialog. Both lists are built once from the injected data;
 * after that only the tab and the search text change, and the shown groups are derived from them.
 * A pick closes the dialog with a value, while dismissing it closes without one, so the opener has
 * to expect undefined.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';

import { IconComponent } from '../../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { moveFocus } from '../../../../../kit/menu/arrow-keys';
import { SearchFieldComponent } from '../../../../../kit/small/search-field';
import { TabDirective, TabsDirective } from '../../../../../kit/tabs/tabs';
import { allBindings, searchBindings, syntax, usedBindings } from './bindings';

export interface BindingDialogData {
  /** The keys of the fields that forms have. */
  readonly formFields: readonly string[];
  /**
   * Searched for tokens that are in use already. Left out, it counts as empty text and the used
   * tab has no group.
   */
  readonly content?: string;
}

/** Picks what is filled in at the cursor. Closes with the expression, or with nothing. */
@Component({
  selector: 'qx-binding-dialog',
  imports: [IconButtonComponent, IconComponent, SearchFieldComponent, TabDirective, TabsDirective],
  host: { class: 'qx-dialog' },
  templateUrl: './binding-dialog.html',
  styleUrl: './binding-dialog.css',
})
export class BindingDialogComponent {
  private readonly data = inject<BindingDialogData>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<string>>(DialogRef);

  protected readonly tab = signal<'available' | 'used'>('available');
  protected readonly search = signal('');
  /**
   * Field initialisers run from top to bottom, so `data` has to stand above this line, and `used`
   * below it.
   */
  private readonly all = allBindings(this.data.formFields);
  protected readonly used = usedBindings(this.data.content ?? '', this.all);

  /**
   * The used tab has one group or none, and ignores the search text. On the other tab
   * `Map.groupBy` keeps the order in which categories first turn up, so form fields lead whenever
   * one of them matches.
   */
  protected readonly groups = computed(() => {
    if (this.tab() === 'used') {
      const title = `Bindings found in this template (${this.used.length})`;
      return this.used.length > 0 ? [{ title, bindings: this.used }] : [];
    }
    const found = Map.groupBy(searchBindings(this.all, this.search()), (each) => each.category);
    return [...found].map(([title, bindings]) => ({ title, bindings }));
  });

  protected readonly syntax = syntax;
  protected readonly moveFocus = moveFocus;

  protected onSearch(text: string): void {
    this.search.set(text);
    // The search has no effect on the used tab, so typing switches to the list that it filters.
    this.tab.set('available');
  }

  /** The first is what the user searched for. */
  protected insertFirst(event: Event): void {
    // The text has the focus next, and would take the key as well.
    event.preventDefault();
    // With no group left `first` is undefined and nothing is inserted. A blank search inserts
    // nothing either, because the first entry would then be an arbitrary one.
    const [first] = this.groups()[0]?.bindings ?? [];
    if (first && this.search().trim()) this.insert(first.token);
  }

  protected insert(token: string): void {
    this.dialog.close(syntax(token));
  }

  protected close(): void {
    this.dialog.close();
  }
}
