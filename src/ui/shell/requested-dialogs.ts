/*
 * Ties signals of the update and tour stores to the dialogs of the window. Each entry gets its own
 * effect, which shows its dialog when the signal turns true. It has to be called in an injection
 * context, because both inject and effect rely on one.
 */
import { type Signal, effect, inject, untracked } from '@angular/core';

import { TourStore } from '../kit/tour/tour';
import { UpdateStore } from '../services/update-store';
import { ShellDialogs } from './dialogs';
import type { ShellDialogName } from './slots';

interface Request {
  readonly name: ShellDialogName;
  readonly isWanted: Signal<boolean>;
  readonly closed?: () => void;
}

/** Opens the dialogs for which no button is pressed, each as soon as its store asks for it. */
export function openRequestedDialogs(): void {
  const dialogs = inject(ShellDialogs);
  const updates = inject(UpdateStore);
  const tours = inject(TourStore);

  const requests: readonly Request[] = [
    { name: 'updateRequired', isWanted: updates.requiredVisible },
    { name: 'updateReady', isWanted: updates.readyDialogVisible },
    { name: 'tourWelcome', isWanted: tours.isWelcomeOpen, closed: () => tours.closeWelcome() },
    { name: 'tourHub', isWanted: tours.isHubOpen, closed: () => tours.closeHub() },
  ];

  for (const { name, isWanted, closed } of requests) {
    effect(() => {
      // Only isWanted may trigger the effect; signals read inside show would otherwise become
      // dependencies and could open the dialog again.
      if (isWanted()) untracked(() => void dialogs.show(name, closed));
    });
  }
}
