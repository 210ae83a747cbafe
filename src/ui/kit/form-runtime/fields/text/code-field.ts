/*
 * Edits source code in a textarea where Tab indents, and can replace the text with that of a
 * chosen file. Typing, indenting and loading all end in the field's value, from which the line and
 * character counts are derived. Because Tab is taken, Escape sets a flag that gives it back until
 * the textarea loses focus.
 */
import { Component, computed, inject, signal } from '@angular/core';

import { counted } from '#shared/text/counted';

import { FieldErrorComponent } from '../../../small/field-error';
import { IconComponent } from '../../../icon/icon';
import { FieldDirective } from '../../field-control';
import { FormSession } from '../../form-session';
import { indentOf } from './indent';

const MOST_CHARACTERS = 2_000_000;
const USUAL_CHARACTERS = 200_000;

/** Source code, typed or from a file. */
@Component({
  selector: 'qx-code-field',
  imports: [FieldErrorComponent, IconComponent],
  template: `
    @let item = field();
    <div class="bar">
      <button
        type="button"
        class="qx-button qx-button-small"
        [disabled]="isLocked()"
        (click)="file.click()"
      >
        <qx-icon name="upload" [size]="14" />Load file
      </button>
      <input
        #file
        type="file"
        hidden
        [accept]="item.accept || 'text/*'"
        (change)="loadCodeFile(file)"
      />
      <span class="qx-hint stats">{{ codeStats() }}</span>
      @if (text()) {
        <span class="qx-hint way-out">Esc, then Tab moves on</span>
      }
    </div>
    <textarea
      #area
      class="qx-input qx-mono"
      spellcheck="false"
      wrap="off"
      [id]="control().id"
      [rows]="item.rows ?? 18"
      [placeholder]="item.placeholder ?? ''"
      [attr.maxlength]="item.maxLength"
      [attr.aria-required]="control().required() || null"
      [attr.aria-invalid]="isInvalid() || null"
      [attr.aria-describedby]="control().noteId"
      [attr.aria-description]="'Tab indents. Press Escape first to move on with it.'"
      [disabled]="control().disabled()"
      [readOnly]="control().readOnly()"
      [value]="text()"
      (input)="write(area)"
      (keydown)="handleCodeKeydown($event, area)"
      (blur)="leavesWithTab.set(false)"
    ></textarea>
    <qx-field-error [message]="fileError()" />
  `,
  styles: `
    :host {
      display: grid;
      gap: 0.375rem;
    }

    .bar {
      display: flex;
      align-items: center;
      justify-content: space-between;
    }

    textarea {
      tab-size: 4;
    }

    /* Where Tab indents, people see how to leave. */
    :host(:not(:has(textarea:focus))) .way-out,
    :host(:has(textarea:focus)) .stats {
      display: none;
    }
  `,
})
export class CodeFieldComponent extends FieldDirective {
  private readonly session = inject(FormSession);

  protected readonly fileError = signal('');
  /** The way out for those who use no mouse. */
  protected readonly leavesWithTab = signal(false);
  /**
   * A line break at the end counts as one more line: a, a break and b make 2 lines and 3
   * characters, and a with a break after it makes 2 lines too.
   */
  protected readonly codeStats = computed(() => {
    const text = this.text();
    const lines = text ? text.split('\n').length : 0;
    return text ? `${counted(lines, 'line')}, ${counted(text.length, 'character')}` : '';
  });

  protected async loadCodeFile(picker: HTMLInputElement): Promise<void> {
    // The file has to be taken before the picker is emptied, as that empties its list of files.
    const file = picker.files?.[0];
    // The same file can be chosen again.
    picker.value = '';
    if (!file) return;
    // A field without a maxLength gets 200,000 characters, and one that asks for 5,000,000 gets
    // 2,000,000.
    const limit = Math.min(this.field().maxLength ?? USUAL_CHARACTERS, MOST_CHARACTERS);
    // The size in bytes is known before reading, so a huge file is never loaded into memory. The
    // characters can be counted only afterwards: 300,000 bytes of plain ASCII pass here and fail
    // below without a maxLength. A refused file leaves the present text as it is.
    if (file.size > MOST_CHARACTERS) {
      return this.fileError.set('Source files must be 2 MB or smaller.');
    }
    const text = await file.text().catch(() => undefined);
    if (text === undefined) return this.fileError.set(`Could not read ${file.name}`);
    if (text.length > limit) {
      const most = limit.toLocaleString();
      return this.fileError.set(`Source code must be ${most} characters or fewer.`);
    }
    this.fileError.set('');
    this.set(text);
  }

  protected handleCodeKeydown(event: KeyboardEvent, area: HTMLTextAreaElement): void {
    // The first Escape is kept from outer listeners, as it is meant for this field. A second one
    // passes through, because the flag is already set.
    if (event.key === 'Escape' && !this.leavesWithTab()) {
      event.stopPropagation();
      return this.leavesWithTab.set(true);
    }
    if (event.key !== 'Tab' || this.leavesWithTab() || this.isLocked()) return;
    // Whoever only passes by leaves nothing behind.
    if (!area.value) return;
    event.preventDefault();
    // The width is looked up at each Tab, so a change elsewhere in the form counts from the next
    // one on. The indent replaces the selection and the caret goes behind it. Setting text by
    // script fires no input event, hence the call to write().
    const indent = indentOf(this.session.runValues());
    area.setRangeText(indent, area.selectionStart, area.selectionEnd, 'end');
    this.write(area);
  }
}
