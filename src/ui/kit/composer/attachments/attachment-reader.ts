import { Service, inject } from '@angular/core';

import { ToastService } from '../../../services/toast';
import { type ComposerAttachment, MAX_COMPOSER_ATTACHMENT_BYTES } from './composer-attachment';
import { readAttachmentFile } from './read-attachment-file';

/** Reads the files that the user gives to a prompt, and names those that have to stay out. */
@Service()
export class AttachmentReader {
  private readonly toasts = inject(ToastService);

  /** In the order of the files. Never fails. */
  async read(files: readonly File[]): Promise<ComposerAttachment[]> {
    const fitting = files.filter((file) => this.fits(file));
    const read = await Promise.all(fitting.map((file) => this.readOne(file)));
    return read.flatMap((attachment) => attachment ?? []);
  }

  private fits({ name, size }: File): boolean {
    if (size <= MAX_COMPOSER_ATTACHMENT_BYTES) return true;
    this.toasts.warning('File too large', `"${name}" exceeds the 5 MB limit and was skipped.`);
    return false;
  }

  private async readOne(file: File): Promise<ComposerAttachment | undefined> {
    try {
      return await readAttachmentFile(file);
    } catch {
      this.toasts.error(
        'File not attached',
        `"${file.name}" could not be read. If it is a folder, attach the files in it.`,
      );
      return undefined;
    }
  }
}
