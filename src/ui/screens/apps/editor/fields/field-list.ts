/*
 * Runs the list of fields: adding, editing, moving, copying and removing them, with keyboard focus
 * led along. Edits go to the open app, while the form builder holds which fields pass the filter,
 * which are expanded and which one is sought. Adding and editing wait for a dialog and write only
 * if the same visit is still open afterwards. Scrolling and focus wait for the next render,
 * because a row may not be in the page before it.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, ElementRef, Injector, afterNextRender, effect, inject } from '@angular/core';

import type { AppFieldType } from '#shared/forms/field-types';
import type { AppFormField } from '#shared/records/app';

import { AiAvailabilityDirective } from '../../../../kit/ai/ai-availability';
import { IconComponent } from '../../../../kit/icon/icon';
import { BeginsHereDirective } from '../../../../kit/keyboard/begins-here';
import { PageStateComponent } from '../../../../kit/page/page-state';
import { SelectComponent } from '../../../../kit/select/select';
import { SearchFieldComponent } from '../../../../kit/small/search-field';
import { openFieldDialog } from '../field-dialog/open-field-dialog';
import { AppAi } from '../app-ai';
import { FormBuilder } from '../form-builder';
import { reorder } from '../layout-edits';
import { OpenApp } from '../open-app';
import { duplicateField } from './field-edits';
import { FieldRowComponent, type FieldRowAction } from './field-row';
import { FIELD_TYPE_OPTIONS } from './field-types';

const PULSE_MS = 2000;

/** The fields of the form, each with its settings. Arrow keys walk through them. */
@Component({
  selector: 'qx-field-list',
  imports: [
    AiAvailabilityDirective,
    BeginsHereDirective,
    FieldRowComponent,
    IconComponent,
    PageStateComponent,
    SearchFieldComponent,
    SelectComponent,
  ],
  templateUrl: './field-list.html',
  styleUrl: './field-list.css',
})
export class FieldListComponent {
  protected readonly open = inject(OpenApp);
  protected readonly builder = inject(FormBuilder);
  protected readonly ai = inject(AppAi);
  private readonly dialog = inject(Dialog);
  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected readonly typeOptions = FIELD_TYPE_OPTIONS;
  protected readonly filterOptions = [
    { value: 'all' as const, label: 'All field types' },
    ...FIELD_TYPE_OPTIONS,
  ];

  constructor() {
    effect(() => {
      const sought = this.builder.sought();
      if (!sought) return;
      // The request is used up here, so the same field can be sought again later. The write makes
      // the effect run once more, and that run ends at the check above.
      this.builder.sought.set(null);
      this.afterDrawing(() => this.show(sought.id, sought.isNew));
    });
  }

  protected async addField(type: AppFieldType): Promise<void> {
    // Remembered before the wait: if another visit has begun by the time the dialog closes, the
    // field is dropped instead of landing in the wrong app.
    const { visit } = this.open;
    const field = await openFieldDialog(this.dialog, {
      isNew: true,
      initialType: type,
      ...this.surroundings(),
    });
    if (!field || visit !== this.open.visit) return;
    this.open.edit(({ fields }) => void fields.push(field));
    this.builder.showField(field.id, true);
  }

  protected expandAllFields(): void {
    // Replaces the whole set, so a field that the filter hides ends up collapsed.
    this.builder.expandedFields.set(new Set(this.builder.filteredFields().map(({ id }) => id)));
  }

  protected collapseAllFields(): void {
    this.builder.expandedFields.set(new Set());
  }

  protected act(field: AppFormField, action: FieldRowAction): void {
    const { id } = field;
    // Positions count in the filtered list, while the edits below find their fields by id in the
    // full one.
    const shown = this.builder.filteredFields();
    const index = shown.findIndex((each) => each.id === id);
    switch (action) {
      case 'edit':
        void this.editField(field);
        break;
      case 'up':
      case 'down': {
        // Past the next field that shows, when a search hides those between.
        const target = shown[index + (action === 'up' ? -1 : 1)];
        // With A, B and C in the form and B hidden, moving A down takes C as the target. At either
        // end there is no target, and the order stays.
        if (target) this.open.edit(({ fields }) => reorder(fields, id, target.id));
        this.focus(id);
        break;
      }
      case 'duplicate': {
        let copyId = '';
        // The id of the copy leaves the callback through the outer variable, so this relies on
        // `edit` running the change before it returns.
        this.open.edit(({ fields }) => void (copyId = duplicateField(fields, id)));
        this.focus(copyId);
        break;
      }
      case 'remove':
        this.open.removePart('field', id);
        // `shown` was read before the removal, so the neighbours are still found by the old index:
        // the next row, else the previous one, else the add button.
        this.focus((shown[index + 1] ?? shown[index - 1])?.id);
        break;
      case 'previous':
      case 'next':
        // Before the first row and after the last there is nothing, so focus goes to the add
        // button from both ends.
        this.focus(shown[index + (action === 'next' ? 1 : -1)]?.id);
    }
  }

  private async editField(given: AppFormField): Promise<void> {
    const { visit } = this.open;
    const field = await openFieldDialog(this.dialog, {
      field: given,
      isNew: false,
      ...this.surroundings(given.id),
    });
    if (!field || visit !== this.open.visit) return;
    this.open.edit(({ fields }) => {
      // Found by id after the dialog, as positions may have changed meanwhile. A field that is
      // gone by then is not added again.
      const index = fields.findIndex(({ id }) => id === field.id);
      if (index !== -1) fields[index] = field;
    });
  }

  private surroundings(fieldId?: string) {
    const { sections, pages } = this.builder.layout();
    // The key of the edited field itself is left out; otherwise saving it unchanged would be
    // reported as a key in use. For a new field no id is given, and all keys count.
    const others = this.builder.fields().filter(({ id }) => id !== fieldId);
    return { existingKeys: others.map(({ key }) => key), sections, pages };
  }

  private focus(id: string | undefined): void {
    this.afterDrawing(() => {
      const row = id === undefined ? null : this.rowOf(id);
      // Falls back to the add button when no id is given or the row isn't drawn, so that keyboard
      // users don't lose their place.
      const place = row?.querySelector<HTMLElement>('.head') ?? this.element.querySelector('.add');
      if (place instanceof HTMLElement) place.focus();
    });
  }

  private show(id: string, isNew: boolean): void {
    const row = this.rowOf(id);
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    row?.scrollIntoView({ block: 'center', behavior: isCalm ? 'auto' : 'smooth' });
    // A field that was already there gets the focus and no pulse. `preventScroll` keeps the focus
    // from cutting short the scrolling that has just begun.
    if (!isNew) return row?.querySelector<HTMLElement>('.head')?.focus({ preventScroll: true });
    row?.classList.add('newly-added-pulse');
    setTimeout(() => row?.classList.remove('newly-added-pulse'), PULSE_MS);
    // The button for the first field is gone, and the next one is likely to follow.
    if (document.activeElement === document.body) {
      this.element.querySelector<HTMLElement>('.add')?.focus({ preventScroll: true });
    }
  }

  private rowOf(id: string): HTMLElement | null {
    // Escaped because an id with a quote or a backslash would otherwise break the selector.
    return this.element.querySelector(`[data-builder-field-id="${CSS.escape(id)}"]`);
  }

  private afterDrawing(act: () => void): void {
    // The injector is passed along because `afterNextRender` needs an injection context, and event
    // handlers run outside one.
    afterNextRender(act, { injector: this.injector });
  }
}
