import { Injectable, inject } from '@angular/core';

import { ToastService } from '../../../services/toast';

/** AWAITED: the commands in which a model writes and changes forms. */
@Injectable()
export class FormAi {
  private readonly toasts = inject(ToastService);

  generateFormWithAi(): void {
    this.toasts.info('Forms cannot be written by AI yet.');
  }

  updateFormWithAi(): void {
    this.toasts.info('Forms cannot be changed by AI yet.');
  }
}
