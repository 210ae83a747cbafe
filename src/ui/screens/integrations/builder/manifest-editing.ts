import { Injectable, computed, inject, signal } from '@angular/core';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { summarizeManifest } from './manifest/manifest-summary';
import { STARTER_MANIFEST, parseManifest } from './manifest/manifest-text';

/** The manifest in the builder. Its text is all there is: the forms read it and write it anew. */
@Injectable()
export class ManifestEditing {
  private readonly confirmations = inject(ConfirmService);
  private readonly text = signal(STARTER_MANIFEST);
  /** What can be had again. */
  private readonly kept = signal(STARTER_MANIFEST);
  private readonly opened = signal(0);

  readonly manifestText = this.text.asReadonly();
  /** Another number for each manifest that takes the place of the one before. */
  readonly visit = this.opened.asReadonly();
  readonly parsedManifest = computed(() => parseManifest(this.text()));
  /** Nothing while the text does not parse. */
  readonly manifestSummary = computed(() => {
    const manifest = this.parsedManifest();
    return manifest && summarizeManifest(manifest);
  });
  readonly hasUnkeptEdits = computed(() => this.text() !== this.kept());

  open(manifestText: string): void {
    this.text.set(manifestText);
    this.kept.set(manifestText);
    this.opened.update((count) => count + 1);
  }

  /** Answers whether it did: the user may want to keep what stands there. */
  async replace(manifestText: string): Promise<boolean> {
    const mayReplace =
      !this.hasUnkeptEdits() ||
      (await this.confirmations.confirm({
        title: 'Replace this manifest?',
        message: 'It has changes that were not exported or installed. They will be lost.',
        confirmText: 'Replace it',
        danger: true,
      }));
    if (mayReplace) this.open(manifestText);
    return mayReplace;
  }

  type(manifestText: string): void {
    this.text.set(manifestText);
  }

  /** Fails with a sentence when the edit refuses. Then all stays as it was. */
  edit(change: (manifestText: string) => string): void {
    this.text.set(change(this.text()));
  }

  /** This text lies in a file now, or is installed. */
  noteKept(manifestText: string): void {
    this.kept.set(manifestText);
  }
}
