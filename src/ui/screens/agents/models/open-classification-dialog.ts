import { Dialog } from '@angular/cdk/dialog';
import { Service, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';

import type { ModelCapability } from '#shared/records/provider';

import type { ModelClassificationDialogData } from './model-classification-dialog';

/** Asks the user what a model is for. */
@Service()
export class ModelClassificationDialog {
  private readonly dialog = inject(Dialog);

  /** The chosen capabilities, or null when the user chose none. */
  async ask(data: ModelClassificationDialogData): Promise<readonly ModelCapability[] | null> {
    const { ModelClassificationDialogComponent } = await import('./model-classification-dialog');
    const question = this.dialog.open<readonly ModelCapability[] | null>(
      ModelClassificationDialogComponent,
      { data },
    );
    const chosen = await firstValueFrom(question.closed, { defaultValue: null });
    return chosen?.length ? chosen : null;
  }
}
