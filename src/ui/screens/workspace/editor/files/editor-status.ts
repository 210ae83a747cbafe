/*
 * Shows a row of facts about one open file: whether it can be edited or is cut off, its language
 * and, for text, the cursor's place and the encoding. Files that are not text show their MIME type
 * instead. What it shows follows from its inputs, and its one action is to pass a chosen encoding
 * to `OpenFiles`.
 */
import { Component, computed, input } from '@angular/core';

import type { TextPlace } from '../../../../kit/code-editor/code-editor';
import { IconComponent } from '../../../../kit/icon/icon';
import { SelectComponent } from '../../../../kit/select/select';
import { langLabel } from './file-look';
import { type OpenFileRecord, TEXT_ENCODINGS, isModified, isTextLike } from './open-file';
import type { OpenFiles } from './open-files';

/** What kind of file is shown, and where the cursor stands in it. */
@Component({
  selector: 'qx-editor-status',
  imports: [IconComponent, SelectComponent],
  template: `
    @if (!file().editable) {
      <span><qx-icon name="lock" [size]="11" />Read-only</span>
    }
    @if (file().truncated) {
      <span>Truncated</span>
    }
    <span class="end"></span>
    @if (files().formatting.formattingPath()) {
      <span>Formatting…</span>
    }
    @if (isText()) {
      <span class="place">Ln {{ place().line }}, Col {{ place().col }}</span>
    }
    <span>{{ language() }}</span>
    @if (isText()) {
      <qx-select
        class="qx-quiet"
        ariaLabel="Text encoding"
        [searchable]="false"
        [options]="textEncodings"
        [value]="file().encoding ?? 'utf-8'"
        [disabled]="isModified()"
        [attr.title]="
          isModified() ? 'Save your changes to read the file in another encoding' : null
        "
        (valueChange)="files().changeEncoding(file().path, $event ?? '')"
      />
    } @else {
      <span>{{ file().mime }}</span>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex: none;
      align-items: center;
      gap: var(--qx-space-3);
      height: 1.625rem;
      padding: 0 var(--qx-space-1) 0 var(--qx-space-3);
      overflow: hidden;
      border-top: 1px solid var(--qx-border);
      background: var(--qx-surface);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      white-space: nowrap;

      --qx-control-small: 1.375rem;
    }

    span {
      display: inline-flex;
      align-items: center;
      gap: 0.25rem;
    }

    .end {
      flex: 1;
    }

    .place {
      font-variant-numeric: tabular-nums;
    }
  `,
})
export class EditorStatusComponent {
  /**
   * The row says "Formatting…" while a formatting path is set here, whichever file that is.
   */
  readonly files = input.required<OpenFiles>();
  readonly file = input.required<OpenFileRecord>();
  /** Where the cursor stands. */
  readonly place = input.required<TextPlace>();

  /**
   * The value goes to `changeEncoding` as it is, and only the label is in capitals: "utf-8" reads
   * "UTF-8".
   */
  protected readonly textEncodings = TEXT_ENCODINGS.map((value) => ({
    value,
    label: value.toUpperCase(),
  }));
  protected readonly isText = computed(() => isTextLike(this.file()));
  /**
   * Locks the choice of encoding. Another encoding means reading the file again, so unsaved
   * changes have to be saved first.
   */
  protected readonly isModified = computed(() => isModified(this.file()));
  /**
   * Depends on the path alone, so a move can change it but an edit cannot.
   */
  protected readonly language = computed(() => langLabel(this.file().path));
}
