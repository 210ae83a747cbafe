/*
 * Draws the dialog in which a database connection is added or changed. It holds the choices,
 * labels and focus, while the fields, tests and saving belong to a ConnectionDraft that it
 * provides for itself, so each opened dialog starts with a fresh draft. Saving by button or by
 * Ctrl or Cmd with Enter takes the same path: the draft is asked to save, then the focus goes to
 * the first field with an error.
 */
import { DIALOG_DATA } from '@angular/cdk/dialog';
import { Component, ElementRef, Injector, afterNextRender, computed, inject } from '@angular/core';

import { AiAvailabilityDirective } from '../../../kit/ai/ai-availability';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { ConnectionDraft } from './connection-draft';
import { ENGINE_CHOICES, TLS_CHOICES, databaseNameLabel } from './engines';
import type { ConnectionEditorData } from './open-connection-editor';

const ACCESS = [
  {
    readOnly: true,
    label: 'Read only',
    text: 'Dashboards, workflows and apps can query it. Nothing can change its data. Right for reporting databases.',
  },
  {
    readOnly: false,
    label: 'Read and write',
    text: 'Workflow steps and app forms may also insert, update and delete rows, and change the schema.',
  },
];

/** Adds or changes one connection to a database. Closes with it once it is saved. */
@Component({
  selector: 'qx-database-connection-editor',
  imports: [
    AiAvailabilityDirective,
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    SelectComponent,
  ],
  providers: [ConnectionDraft],
  host: {
    class: 'qx-dialog',
    '(keydown.control.enter)': 'save()',
    '(keydown.meta.enter)': 'save()',
  },
  templateUrl: './connection-editor.html',
  styleUrl: './connection-editor.css',
})
export class DatabaseConnectionEditorComponent {
  protected readonly draft = inject(ConnectionDraft);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  /**
   * Fixed when the dialog opens, by whether it was given a connection.
   */
  protected readonly isNew = !inject<ConnectionEditorData>(DIALOG_DATA).connection;

  protected readonly engines = ENGINE_CHOICES;
  protected readonly tlsModes = TLS_CHOICES;
  protected readonly accessChoices = ACCESS;
  protected readonly sqliteModes = [
    { mode: 'new', icon: 'sparkles', label: 'Create a new database' },
    { mode: 'existing', icon: 'folder-open', label: 'Use an existing file' },
  ] as const;

  protected readonly databaseLabel = computed(() => databaseNameLabel(this.draft.form().engine));
  /**
   * Saving comes first, whatever else holds. For a new SQLite file the label tells whether the
   * designer will follow: a prompt of blanks alone still reads "Create database".
   */
  protected readonly submitLabel = computed(() => {
    if (this.draft.saving()) return 'Saving…';
    if (!this.isNew) return 'Save changes';
    if (!this.draft.creatingSqlite()) return 'Add connection';
    return this.draft.aiPrompt().trim() ? 'Create and design' : 'Create database';
  });

  /** An emptied field means the usual port. */
  protected readonly portOf = ({ value, valueAsNumber }: HTMLInputElement) =>
    value ? valueAsNumber : undefined;

  protected save(): void {
    // Not awaited, yet the draft has already switched its errors on when this returns, because
    // that happens before its first await. The next call relies on it.
    void this.draft.save();
    this.leadToFirstError();
  }

  protected test(): void {
    void this.draft.test();
    this.leadToFirstError();
  }

  private leadToFirstError(): void {
    if (this.draft.isValid()) return;
    const lead = () =>
      this.host.querySelector<HTMLInputElement>('input[aria-invalid="true"]')?.focus();
    // The fields are marked invalid only once the template has rendered the errors, so looking for
    // them now could find none. The injector is passed because this runs from an event, outside
    // any injection context, where afterNextRender would otherwise throw.
    afterNextRender(lead, { injector: this.injector });
  }
}
