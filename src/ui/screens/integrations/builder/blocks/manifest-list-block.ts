import { Directive, computed, inject } from '@angular/core';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import type { ConfirmOptions } from '../../../../kit/confirm/confirm-dialog';
import { ToastService } from '../../../../services/toast';
import { type OpenedEntry, listOf, placeOf, withoutEntry } from '../manifest/manifest-text';
import { ManifestBlock } from './manifest-block';

/** A list in the manifest, of whose entries one at a time is changed in a form at its place. */
@Directive()
export abstract class ManifestListBlock<Form extends object> extends ManifestBlock<Form> {
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);

  protected abstract readonly list: 'advisories' | 'operations';
  protected abstract toForm(entry: unknown): Form;
  protected abstract applyForm(manifestText: string, form: Form, index: number | null): string;

  private opened: OpenedEntry | null = null;
  /**
   * Where the entry of the form stands now, however the list has changed: null for a new one, -1 for
   * one that is gone. Undefined while no form is open.
   */
  protected readonly formIndex = computed(() => {
    if (!this.form()) return undefined;
    return this.opened && placeOf(this.opened, this.entries());
  });
  /** The form stands above the list. */
  protected readonly isFormOnTop = computed(() => {
    const index = this.formIndex();
    return index === null || index === -1;
  });

  protected openEntry(index: number | null): void {
    const entry = index === null ? undefined : this.entries()[index];
    if (index !== null && entry === undefined) return;
    this.opened = index === null ? null : { index, entry };
    const opener = index === null ? '.opener' : `li:nth-child(${index + 1}) button`;
    this.open(() => this.toForm(entry), opener);
  }

  protected save(): void {
    this.apply((manifestText, form) =>
      this.applyForm(manifestText, form, this.formIndex() ?? null),
    );
  }

  /** Once the user agrees. */
  protected async remove(index: number, question: ConfirmOptions, failed: string): Promise<void> {
    const entry = this.entries()[index];
    if (!(await this.confirmations.confirm({ ...question, danger: true }))) return;
    await this.toasts.orTell(failed, async () => {
      const place = placeOf({ index, entry }, this.entries());
      this.manifest.edit((manifestText) => withoutEntry(manifestText, this.list, place));
    });
  }

  private entries(): readonly unknown[] {
    return listOf(this.manifest.parsedManifest()?.[this.list]);
  }
}
