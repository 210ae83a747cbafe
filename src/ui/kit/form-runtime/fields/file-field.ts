/*
 * Lets the user pick files and lists those already held. The files live in the session under the
 * key of the field, not in the value of the control, and each change hands the session the
 * complete new list. The button opens the hidden picker and also receives dropped and pasted
 * files; both ways end in take.
 */
import { Component, computed, inject } from '@angular/core';

import { formatBytes } from '#shared/text/byte-size';

import { FileIntakeDirective } from '../../composer/attachments/file-intake';
import { FileIconComponent } from '../../icon/file-icon';
import { IconComponent } from '../../icon/icon';
import { IconButtonComponent } from '../../icon/icon-button';
import { FieldDirective } from '../field-control';
import { FormSession } from '../form-session';

/** Files that go with the run: chosen, dropped or pasted. */
@Component({
  selector: 'qx-file-field',
  imports: [FileIconComponent, FileIntakeDirective, IconButtonComponent, IconComponent],
  template: `
    <button
      #intake="qxFileIntake"
      type="button"
      class="pick"
      [id]="control().id"
      [class.is-over]="intake.isOver()"
      [attr.aria-describedby]="control().noteId"
      [attr.aria-invalid]="isInvalid() || null"
      [disabled]="isLocked()"
      (click)="picker.click()"
      (qxFileIntake)="take($event)"
    >
      <qx-icon [name]="isImage() ? 'image' : 'upload'" [size]="16" />{{ prompt() }}
      <span class="qx-hint">or drop {{ field().multiple ? 'them' : 'it' }} here</span>
    </button>
    <input
      #picker
      type="file"
      hidden
      [accept]="field().accept || (isImage() ? 'image/*' : '')"
      [multiple]="field().multiple"
      (change)="take(picker.files); picker.value = ''"
    />
    @if (files().length > 0) {
      <ul>
        @for (file of files(); track $index) {
          <li>
            <qx-file-icon [path]="file.name" />
            <span class="name">{{ file.name }}</span>
            <span class="qx-hint">{{ sizeOf(file) }}</span>
            <button
              qxIconButton="x"
              small
              [label]="'Remove ' + file.name"
              [disabled]="isLocked()"
              (click)="remove(file)"
            ></button>
          </li>
        }
      </ul>
    }
  `,
  styleUrl: './file-field.css',
})
export class FileFieldComponent extends FieldDirective {
  private readonly session = inject(FormSession);

  protected readonly files = computed(() => this.session.filesOf(this.field().key));
  protected readonly isImage = computed(() => this.field().type === 'image');
  protected readonly prompt = computed(() => {
    const thing = this.isImage() ? 'image' : 'file';
    return `Choose ${thing}${this.field().multiple ? 's' : ''}…`;
  });
  protected readonly sizeOf = ({ size }: File): string => formatBytes(size);

  /** Files for a field that takes several come to those that are there. */
  protected take(chosen: Iterable<File> | null): void {
    // Copied into an array, because the template clears the picker right after this call. Clearing
    // it lets the same file be chosen twice in a row, which would otherwise raise no change event.
    const files = [...(chosen ?? [])];
    // An empty choice must not wipe the files that are there.
    if (files.length === 0 || this.isLocked()) return;
    // A field for a single file takes the first new one in place of the old: of three files
    // dropped, one is kept.
    const all = this.field().multiple ? [...this.files(), ...files] : files.slice(0, 1);
    this.session.setFile(this.field().key, all);
  }

  protected remove(file: File): void {
    // Compares the objects, not the names, so of two files both called a.png only the clicked one
    // goes.
    const left = this.files().filter((other) => other !== file);
    this.session.setFile(this.field().key, left);
    // The clicked button vanishes with its row and would take the keyboard focus with it, so the
    // focus moves to the pick button, which carries this id.
    document.getElementById(this.control().id)?.focus();
  }
}
