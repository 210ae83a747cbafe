import { effect, inject, untracked } from '@angular/core';

import { TourStore } from '../kit/tour/tour';
import { UpdateStore } from '../services/update-store';
import { ShellDialogs } from './dialogs';

/** Opens the dialogs for which no button is pressed, each as soon as its store asks for it. */
export function openRequestedDialogs(): void {
  const dialogs = inject(ShellDialogs);
  const updates = inject(UpdateStore);
  const tours = inject(TourStore);

  const requests = [
    { name: 'updateRequired', isWanted: updates.requiredVisible },
    { name: 'updateReady', isWanted: updates.readyDialogVisible },
    { name: 'tourWelcome', isWanted: tours.isWelcomeOpen, closed: () => tours.closeWelcome() },
    { name: 'tourHub', isWanted: tours.isHubOpen, closed: () => tours.closeHub() },
  ] as const;

  for (const request of requests) {
    effect(() => {
      if (!request.isWanted()) return;
      untracked(
        () => void dialogs.show(request.name, 'closed' in request ? request.closed : undefined),
      );
    });
  }
}
