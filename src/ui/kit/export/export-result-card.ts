import {
  Component,
  DestroyRef,
  computed,
  inject,
  input,
  linkedSignal,
  output,
} from '@angular/core';

import type { ExportedFile } from '#shared/records/exported-file';
import { formatBytes } from '#shared/text/byte-size';
import { counted } from '#shared/text/counted';

import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import { LoaderComponent } from '../small/loader';

export type ExportAction = 'preview' | 'reveal' | 'copy';

/** How long the card shows that it has copied, in milliseconds. */
const CONFIRMATION = 1800;

/** Names a file that was just written for the user, and offers what can be done with it. */
@Component({
  selector: 'qx-export-result-card',
  imports: [IconButtonComponent, IconComponent, LoaderComponent],
  host: { class: 'qx-card', role: 'status', 'aria-live': 'polite', '[attr.title]': 'null' },
  templateUrl: './export-result-card.html',
  styleUrl: './export-result-card.css',
})
export class ExportResultCardComponent {
  readonly file = input.required<Omit<ExportedFile, 'entries'> & { readonly entries?: number }>();
  readonly title = input('Export ready');
  readonly description = input('');
  readonly previewLabel = input('Open in Orvane');
  readonly canPreview = input(true);
  /** The action that the screen is running. */
  readonly busyAction = input<ExportAction>();
  readonly error = input('');
  readonly act = output<ExportAction>();
  readonly dismissed = output();

  /** Belongs to the file: another one has not been copied. */
  protected readonly copied = linkedSignal({ source: this.file, computation: () => false });
  private revert: ReturnType<typeof setTimeout> | undefined;

  protected readonly kind = computed(
    () => /\.([a-z\d]+)$/i.exec(this.file().fileName)?.[1]?.toUpperCase() ?? 'FILE',
  );
  protected readonly meta = computed(() => {
    const { entries, bytes } = this.file();
    const size = formatBytes(bytes);
    if (entries === undefined) return size;
    return `${counted(entries, 'entry')} · ${size}`;
  });

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.revert));
  }

  protected run(action: ExportAction): void {
    if (this.busyAction()) return;
    if (action === 'copy') {
      this.copied.set(true);
      clearTimeout(this.revert);
      this.revert = setTimeout(() => this.copied.set(false), CONFIRMATION);
    }
    this.act.emit(action);
  }
}
