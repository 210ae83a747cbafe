/*
 * Draws a button for each changed file it is given, at first for no more than six, and sends out
 * the whole change when one is clicked. One more button reveals the rest; nothing here sets the
 * list back, so it stays long as long as the component lives.
 */
import { Component, computed, input, output, signal } from '@angular/core';

import { baseName } from '../../base-name';
import type { FileChange } from './file-change';

const FIRST = 6;

/** The files that a run has changed. Each opens what is different in it. */
@Component({
  selector: 'qx-changed-files',
  template: `
    @for (file of shown(); track file.path) {
      <button
        type="button"
        class="file"
        [class]="file.action"
        [title]="'Open diff for ' + file.path"
        (click)="openFile.emit(file)"
      >
        <span class="label">{{ file.label }}</span>
        <strong>{{ nameOf(file.path) }}</strong>
        @if (nameOf(file.path) !== file.path) {
          <small>{{ file.path }}</small>
        }
      </button>
    }
    @if (files().length > shown().length) {
      <button type="button" class="file more" (click)="showsAll.set(true)">
        Show {{ files().length - shown().length }} more files
      </button>
    }
  `,
  styleUrl: './changed-files.css',
})
export class ChangedFilesComponent {
  readonly files = input.required<readonly FileChange[]>();
  readonly openFile = output<FileChange>();

  protected readonly nameOf = baseName;
  protected readonly showsAll = signal(false);
  /**
   * With eight files, six are drawn and the button offers 2 more. With six or fewer, slice returns
   * them all, both lengths are equal and the button is left out.
   */
  protected readonly shown = computed(() =>
    this.showsAll() ? this.files() : this.files().slice(0, FIRST),
  );
}
