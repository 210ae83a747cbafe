/*
 * Works out what the header of the active file shows and offers: the parts of its path, the view
 * modes, and whether it can be formatted. It keeps no state of its own; the values follow from the
 * file's record and from the formatting state in `OpenFiles`.
 */
import { Component, computed, input } from '@angular/core';

import { FileIconComponent } from '../../../../kit/icon/file-icon';
import { IconComponent } from '../../../../kit/icon/icon';
import {
  type OpenFileRecord,
  type ViewMode,
  hasPreviewModes,
  isModified,
  isTextLike,
} from './open-file';
import type { OpenFiles } from './open-files';

/** Where the active file is, and what can be done with it. */
@Component({
  selector: 'qx-file-header',
  imports: [FileIconComponent, IconComponent],
  templateUrl: './file-header.html',
  styleUrl: './file-header.css',
})
export class FileHeaderComponent {
  readonly files = input.required<OpenFiles>();
  readonly file = input.required<OpenFileRecord>();

  protected readonly modes: readonly { readonly id: ViewMode; readonly label: string }[] = [
    { id: 'code', label: 'Code' },
    { id: 'split', label: 'Split' },
    { id: 'preview', label: 'Preview' },
  ];
  /**
   * "src/lib/a.ts" gives "src", "lib" and "a.ts".
   */
  protected readonly parts = computed(() => this.file().path.split('/'));
  protected readonly isText = computed(() => isTextLike(this.file()));
  protected readonly hasModes = computed(() => hasPreviewModes(this.file()));
  protected readonly isModified = computed(() => isModified(this.file()));
  protected readonly isFormatting = computed(
    () => this.files().formatting.formattingPath() === this.file().path,
  );
  /**
   * Asks about every file, unlike `isFormatting`: while another one is being formatted, both are
   * false here.
   */
  protected readonly canFormat = computed(
    () => this.file().editable && this.files().formatting.formattingPath() === null,
  );
  /**
   * A message about another file stays hidden until that file is the one shown.
   */
  protected readonly message = computed(() => {
    const message = this.files().formatting.formatMessage();
    return message?.path === this.file().path ? message : null;
  });
}
