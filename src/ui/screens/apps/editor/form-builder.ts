/*
 * Holds the view state of the form builder and derives from the open draft the lists that its
 * areas show. Fields and layout are read from OpenApp; searches, filters, option lists and counts
 * are computed from them, so they follow the draft without being refreshed. Health checks run on a
 * paused copy of the form and therefore lag slightly. Showing a field or an issue also steers
 * OpenApp to the right place and area, and leaves a request in 'sought' for the list.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import { countFormInputFields } from '#shared/forms/count-fields';
import type { AppFieldType } from '#shared/forms/field-types';
import { fieldTypeFacts } from '#shared/forms/field-types';
import { type FormHealthIssue, inspectFormHealth } from '#shared/forms/health/inspect-form';
import { migrateFormSchema } from '#shared/forms/migrate';

import type { SelectOption } from '../../../kit/select/select-option';
import { readStored, writeStored } from '../../../services/stored-value';
import { fieldTypeLabel } from './fields/field-types';
import { OpenApp } from './open-app';
import { pausedValue } from './paused-value';

const MAXIMIZED = 'orvane:app-editor:maximized';
/**
 * One shared empty form. While no draft is open, the computed lists get the same arrays each time
 * and do not signal a change.
 */
const NO_FORM = migrateFormSchema();

/**
 * How the form is shown while it is built, and the lists that its areas choose from. The form itself
 * is changed through `OpenApp`.
 */
@Injectable()
export class FormBuilder {
  private readonly open = inject(OpenApp);

  readonly fields = computed(() => this.open.draft()?.fields ?? NO_FORM.fields);
  readonly layout = computed(() => this.open.draft()?.layout ?? NO_FORM.layout);

  readonly formFieldCount = computed(() => countFormInputFields(this.fields()));

  /**
   * Sets in these signals are replaced, not altered: a signal compares by identity and would miss
   * an id added to the same set.
   */
  readonly expandedFields = signal<ReadonlySet<string>>(new Set());
  /** Folded in the builder alone. */
  readonly collapsedSections = signal<ReadonlySet<string>>(new Set());
  readonly fieldSearch = signal('');
  readonly fieldTypeFilter = signal<'all' | AppFieldType>('all');
  readonly sectionSearch = signal('');
  readonly newFieldType = signal<AppFieldType>('text');
  readonly previewWidth = signal<'desktop' | 'narrow'>('desktop');
  /**
   * Anything but a stored true, including nothing stored yet, starts the builder at its normal
   * size.
   */
  readonly builderMaximized = signal(readStored(MAXIMIZED) === true);

  /**
   * The search runs over label, key, type and the type's label together, so 'dropdown' finds a
   * field of type 'select'. A blank search matches every field, as every text includes the empty
   * string.
   */
  readonly filteredFields = computed(() => {
    const wanted = this.fieldSearch().trim().toLocaleLowerCase();
    const type = this.fieldTypeFilter();
    return this.fields().filter(
      (field) =>
        (type === 'all' || field.type === type) &&
        `${field.label} ${field.key} ${field.type} ${fieldTypeLabel(field.type)}`
          .toLocaleLowerCase()
          .includes(wanted),
    );
  });
  readonly filteredSections = computed(() => {
    const wanted = this.sectionSearch().trim().toLocaleLowerCase();
    // The default keeps a missing description from being searched as the word 'undefined'.
    return this.layout().sections.filter(({ title, description = '' }) =>
      `${title} ${description}`.toLocaleLowerCase().includes(wanted),
    );
  });

  /** The fields that have a value, by their ids. */
  readonly fieldReferenceOptions = computed(
    () =>
      this.fields()
        .filter(({ type }) => fieldTypeFacts(type).family !== 'display')
        .map(({ id, label }) => ({ value: id, label: label || 'Untitled field' })),
    { equal: areSameOptions },
  );
  /**
   * null stands for no section, and a section without a title is listed under its id.
   */
  readonly sectionOptions = computed(
    () => [
      { value: null, label: 'No section' },
      ...this.layout().sections.map(({ id, title }) => ({ value: id, label: title || id })),
    ],
    { equal: areSameOptions },
  );
  readonly pageOptions = computed(
    () => [
      { value: null, label: 'No page' },
      ...this.layout().pages.map(({ id, title }) => ({ value: id, label: title || id })),
    ],
    { equal: areSameOptions },
  );
  readonly calculationOptions = computed(
    () => this.layout().calculations.map(({ id, name }) => ({ value: id, label: name })),
    { equal: areSameOptions },
  );

  /** The form a moment after it was changed, for what takes too long at every key. */
  readonly calmForm = pausedValue(
    computed(() => ({ fields: this.fields(), layout: this.layout(), visit: this.open.visit }), {
      // The object is new at each computation, so its parts are compared instead. By identity,
      // every recomputation would count as a change.
      equal: (one, other) =>
        one.fields === other.fields && one.layout === other.layout && one.visit === other.visit,
    }),
    (before, now) => before.visit === now.visit,
  );
  /**
   * Reads calmForm alone. Reading fields() or layout() here would run the inspection at every key
   * again.
   */
  readonly healthIssues = computed(() => {
    const { fields, layout } = this.calmForm();
    return inspectFormHealth(fields, layout);
  });
  readonly blockingIssues = computed(() =>
    this.healthIssues().filter(({ severity }) => severity === 'error'),
  );
  readonly warningIssues = computed(() =>
    this.healthIssues().filter(({ severity }) => severity === 'warning'),
  );

  /** It opened by itself. */
  private addedField = '';
  /** The field that the list opens and brings into view next. */
  readonly sought = signal<{ readonly id: string; readonly isNew: boolean } | null>(null);

  /** Shows a field with its settings. */
  showField(id: string, isNew = false): void {
    // The place and the area come first, so that the list of fields is what people have in front
    // of them.
    this.open.place.set('form');
    this.open.area.set('fields');
    // A search or type filter could hide the very field to be shown. They are cleared only in that
    // case, and otherwise stay as people set them.
    if (!this.filteredFields().some((field) => field.id === id)) {
      this.fieldSearch.set('');
      this.fieldTypeFilter.set('all');
    }
    // Whoever adds field after field sees the last one, and the list.
    const leftOpen = isNew ? this.addedField : '';
    // Adding A and then B closes A and opens B. Showing an existing field neither closes A nor
    // changes which field counts as added last.
    if (isNew) this.addedField = id;
    this.expandedFields.update((ids) =>
      new Set([...ids].filter((each) => each !== leftOpen)).add(id),
    );
    // A new object each time, so asking for the same field twice still notifies the list.
    this.sought.set({ id, isNew });
  }

  /** Goes to the place where the issue can be mended. */
  focusIssue({ componentId = '', category }: FormHealthIssue): void {
    // An issue about a field leads to that field, whatever its category. Only the others are
    // sorted into areas, with layout for categories not named below.
    if (this.fields().some(({ id }) => id === componentId)) return this.showField(componentId);
    this.open.place.set('form');
    if (category === 'logic' || category === 'calculation') this.open.area.set('logic');
    else this.open.area.set(category === 'validation' ? 'validation' : 'layout');
  }

  toggleBuilderMaximized(): void {
    this.builderMaximized.update((isMaximized) => !isMaximized);
    // Read after the update, so the new state is what gets stored.
    writeStored(MAXIMIZED, this.builderMaximized());
  }

  toggleField(id: string): void {
    // Once somebody opens or closes a field by hand, the next added field no longer closes the one
    // added before it.
    this.addedField = '';
    this.expandedFields.update((ids) => toggled(ids, id));
  }

  toggleSection(id: string): void {
    this.collapsedSections.update((ids) => toggled(ids, id));
  }
}

/**
 * Returns a copy and leaves the given set alone, so the signal sees a new value.
 */
function toggled(ids: ReadonlySet<string>, id: string): ReadonlySet<string> {
  const next = new Set(ids);
  // delete() returns false when the id was not there, and that is when it has to be added.
  if (!next.delete(id)) next.add(id);
  return next;
}

/** Open lists stay as they are while something else is typed. */
const areSameOptions = (one: readonly SelectOption[], other: readonly SelectOption[]) =>
  one.length === other.length &&
  one.every(({ value, label }, index) => {
    // The lengths are equal by now, so an entry exists; the check for undefined is for the type
    // checker. Other properties of an option, such as its group, are not compared.
    const same = other[index];
    return same !== undefined && value === same.value && label === same.label;
  });
