import { type WritableSignal, inject, signal } from '@angular/core';

import { ToastService } from '../../../services/toast';
import { type ComposerAttachment, MAX_COMPOSER_ATTACHMENT_BYTES } from './composer-attachment';
import { readAttachmentFile } from './read-attachment-file';

/**
 * The files of one prompt, and those that are still being read. Whoever sends the prompt waits for
 * `whenRead` first: a file that was dropped belongs to it at once.
 */
export class PromptFiles {
  private readonly toasts = inject(ToastService);
  private readonly reading = signal<readonly Promise<void>[]>([]);

  constructor(
    readonly list: WritableSignal<readonly ComposerAttachment[]> = signal([]),
    /** Called after each change that the user made. */
    private readonly changed: () => void = () => undefined,
  ) {}

  isReading(): boolean {
    return this.reading().length > 0;
  }

  isEmpty(): boolean {
    return this.list().length === 0 && !this.isReading();
  }

  /** Names those that have to stay out. Never fails. */
  async add(files: readonly File[]): Promise<void> {
    const batch = this.read(files);
    this.reading.update((batches) => [...batches, batch]);
    await batch;
    this.reading.update((batches) => batches.filter((each) => each !== batch));
  }

  /** Adds what the user has chosen in a picker of files. */
  pick(picker: HTMLInputElement): void {
    void this.add([...(picker.files ?? [])]);
    // The same file can be chosen again.
    picker.value = '';
  }

  remove({ id }: ComposerAttachment): void {
    this.list.update((known) => known.filter((each) => each.id !== id));
    this.changed();
  }

  /** Also waits for what is added meanwhile. */
  async whenRead(): Promise<void> {
    while (this.isReading()) await Promise.all(this.reading());
  }

  private async read(files: readonly File[]): Promise<void> {
    const added: ComposerAttachment[] = [];
    // One after the other: each picture takes many times its size while it is drawn.
    for (const file of files.filter((each) => this.fits(each))) {
      const attachment = await this.readOne(file);
      if (attachment) added.push(attachment);
    }
    if (added.length === 0) return;
    this.list.update((known) => [...known, ...added]);
    this.changed();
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
