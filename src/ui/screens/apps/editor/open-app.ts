import { Injectable, type OnDestroy, computed, signal } from '@angular/core';

import { renameFormKeys } from '#shared/forms/drafts/rename-keys';
import type { FormPart } from '#shared/forms/health/references';
import { removeFormPart } from '#shared/forms/remove-part';
import type { AppFormField } from '#shared/records/app';

import { changedFields } from '../../../services/editing/edit-history';
import { type Change, RecordEditing } from '../../../services/editing/record-editing';
import type { AppDraft } from './app-draft';

export type EditorPlace = 'general' | 'form' | 'review';
export type BuilderArea = 'fields' | 'layout' | 'validation' | 'logic';

/**
 * The app that the page edits, and where the user is in it. All parts of the editor read it here and
 * change it with `edit`, `editField` and `editLayout`, each call of which can be undone.
 */
@Injectable()
export class OpenApp implements OnDestroy {
  readonly editing = new RecordEditing<AppDraft>();
  readonly draft = this.editing.value;

  /** The stored app that is edited. None while a new one was never saved. */
  readonly selectedId = signal<string | null>(null);
  readonly isNew = signal(false);
  /** The form in which the app's fields are stored. */
  formId: string | null = null;

  /** A part of the page, or a step on the way to a new app. */
  readonly place = signal<EditorPlace>('general');
  readonly area = signal<BuilderArea>('fields');

  private readonly isDeleted = signal(false);
  /** There are changes that are not stored. */
  readonly dirty = computed(() => !this.isDeleted() && this.editing.dirty());

  /** Another number for each app that is opened: an answer that comes later belongs elsewhere. */
  get visit(): number {
    return this.editing.visit;
  }

  ngOnDestroy(): void {
    this.editing.close();
  }

  load(id: string | null, formId: string | null, draft: AppDraft): void {
    this.selectedId.set(id);
    this.isNew.set(id === null);
    this.formId = formId;
    this.editing.open(draft);
  }

  /** Leaves nothing of the app that was here before. */
  clear(): void {
    this.editing.close();
    this.selectedId.set(null);
    this.isNew.set(false);
    this.formId = null;
    this.isDeleted.set(false);
    this.place.set('general');
  }

  /** There is nothing left to lose. */
  noteDeleted(): void {
    this.isDeleted.set(true);
  }

  edit(change: Change<AppDraft>): boolean {
    return this.editing.edit(change);
  }

  /** A field at the top of the form. Changes nothing when it is gone. */
  editField(id: string, change: Change<AppFormField>): boolean {
    return this.edit(({ fields }) => {
      const field = fields.find((each) => each.id === id);
      if (field) change(field);
    });
  }

  editLayout(change: Change<AppDraft['layout']>): boolean {
    return this.edit(({ layout }) => change(layout));
  }

  /** Texts of the form that show the field's value, by its key, go on showing it. */
  renameField(id: string, key: string): void {
    const draft = this.draft();
    const before = draft?.fields.find((field) => field.id === id)?.key;
    if (!draft || before === undefined || before === key) return;
    const isShared = draft.fields.some((field) => field.id !== id && field.key === before);
    const renamedKeys = new Map(before && key && !isShared ? [[before, key]] : []);
    const fields = renameFormKeys(draft.fields, { form: draft, renamedKeys }) as AppFormField[];
    this.editing.replace({
      ...draft,
      fields: fields.map((field) => (field.id === id ? { ...field, key } : field)),
    });
  }

  /** Removes it from everything that names it, too. */
  removePart(part: FormPart, id: string): void {
    this.edit((draft) => removeFormPart(draft, part, id));
  }

  undo(): void {
    this.go('undo');
  }

  redo(): void {
    this.go('redo');
  }

  private go(step: 'undo' | 'redo'): void {
    const before = this.draft();
    const hasMoved = this.editing[step]();
    const after = this.draft();
    if (hasMoved && before && after) this.showChange(before, after);
  }

  /** Goes where the user can see what was undone. */
  private showChange(before: AppDraft, after: AppDraft): void {
    const changed = changedFields(before, after);
    const isOfForm = changed.includes('fields') || changed.includes('layout');
    if (!isOfForm) return this.place.set('general');
    this.place.set('form');
    if (changed.includes('fields')) {
      // Also seen in the overview of their rules.
      if (this.area() !== 'validation') this.area.set('fields');
      return;
    }
    const isLogic = changedFields(before.layout, after.layout).every((part) =>
      ['rules', 'calculations'].includes(part),
    );
    this.area.set(isLogic ? 'logic' : 'layout');
  }
}
