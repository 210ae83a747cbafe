/*
 * Edits one action of a connector without keeping a copy of it. The form comes in as an input, and
 * each edit goes out through `changed` as just the fields that differ; the owner has to merge them
 * and pass the new form back in. Only whether the advanced part is open is state of this
 * component.
 */
import { Component, type OnInit, computed, input, output, signal } from '@angular/core';
import { produce } from 'immer';

import { API_METHODS } from '#shared/records/api-endpoint';

import { IconComponent } from '../../../../kit/icon/icon';
import { SelectComponent } from '../../../../kit/select/select';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import type { Change } from '../../../../services/editing/record-editing';
import type { DraftPair } from '../../editor/connector-draft';
import { PairRowsComponent } from '../../editor/pair-rows';
import { type ActionForm, methodAllowsBody, methodAllowsPagination } from '../manifest/action';
import { BLANK_PAGINATION, type PaginationForm } from '../manifest/pagination';
import { optionsOf } from './labels';
import { TextFieldComponent } from './text-field';

/** Changes one action. */
@Component({
  selector: 'qx-action-form',
  imports: [
    FieldErrorComponent,
    IconComponent,
    PairRowsComponent,
    SelectComponent,
    TextFieldComponent,
  ],
  templateUrl: './action-form.html',
  styleUrl: './block.css',
})
export class ActionFormComponent implements OnInit {
  readonly form = input.required<ActionForm>();
  readonly isNew = input.required<boolean>();
  readonly error = input('');
  readonly changed = output<Partial<ActionForm>>();
  readonly saved = output();
  readonly cancelled = output();

  protected readonly methodOptions = optionsOf(API_METHODS);
  protected readonly pagingOptions = [
    { value: 'page', label: 'Numbered pages' },
    { value: 'cursor', label: 'Next-page cursor' },
  ] as const;
  /**
   * These examples are kept as strings here because Angular would read the double braces as its
   * own interpolation if they stood in the template text.
   */
  protected readonly exampleQueryValue = 'open   or   {{ input.status }}';
  protected readonly exampleBody = '{ "title": "{{ input.title }}" }';
  protected readonly exampleInputToken = '{{ input.field }}';
  protected readonly exampleResultsToken = '{{ results.step }}';

  protected readonly actionAdvancedOpen = signal(false);
  /**
   * Follows the method of the form, so a change of method takes effect as soon as the owner passes
   * it back.
   */
  protected readonly actionAllowsBody = computed(() => methodAllowsBody(this.form().method));
  protected readonly actionAllowsPagination = computed(() =>
    methodAllowsPagination(this.form().method),
  );

  ngOnInit(): void {
    const { query, headers, bodyTemplate, pagination } = this.form();
    // One header is enough to open the advanced part; a body of spaces alone is not. This is
    // checked only at the start, so removing the last header does not close the part under the
    // user's hands.
    const hasDetails = query.length + headers.length > 0 || bodyTemplate.trim() || pagination;
    this.actionAdvancedOpen.set(Boolean(hasDetails));
  }

  protected set(changes: Partial<ActionForm>): void {
    this.changed.emit(changes);
  }

  /**
   * Immer applies the change to a draft, so the rows of the current form stay as they are and the
   * owner gets a new list.
   */
  protected changePairs(list: 'query' | 'headers', change: Change<DraftPair[]>): void {
    this.set({ [list]: produce([...this.form()[list]], change) });
  }

  /**
   * Switching off sends null and drops the settings; switching on again starts from the blank
   * ones.
   */
  protected togglePagination(isOn: boolean): void {
    this.set({ pagination: isOn ? BLANK_PAGINATION : null });
  }

  protected setPaging(changes: Partial<PaginationForm>): void {
    const { pagination } = this.form();
    // Pagination is one field of the form, so it goes out whole: the changes alone would lose its
    // other settings. While it is off there is nothing to change and nothing is sent.
    if (pagination) this.set({ pagination: { ...pagination, ...changes } });
  }
}
