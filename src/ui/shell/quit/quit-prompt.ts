import { Dialog, type DialogRef } from '@angular/cdk/dialog';
import { Injector, Service, inject } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { QuitAnswer, QuitPromptRequest } from '#shared/quit-prompt';

import { IpcClient } from '../../services/ipc-client';
import { UnsavedEdits } from '../../services/unsaved-edits';
import { QuitConfirmDialogComponent } from './quit-confirm-dialog';

/** Asks the user in this window whether Orvane may quit, whenever the main process wants to know. */
@Service()
export class QuitPromptService {
  private readonly ipc = inject(IpcClient);
  private readonly dialog = inject(Dialog);
  private readonly injector = inject(Injector);
  private open: { readonly id: string; readonly dialog: DialogRef<QuitAnswer> } | undefined;
  private stops: (() => void)[] = [];

  start(): void {
    if (this.stops.length > 0 || this.ipc.isBrowserMode) return;
    this.injector.get(UnsavedEdits);
    this.stops = [
      this.ipc.on(IPC_EVENTS.quitRequested, (request) => this.ask(Object(request))),
      this.ipc.on(IPC_EVENTS.quitPromptDismissed, (prompt) => this.dismiss(Object(prompt).id)),
    ];
  }

  stop(): void {
    for (const stop of this.stops.splice(0)) stop();
  }

  /** A repeated request leaves its dialog as it is; a new one takes the place of the old one. */
  ask(request: QuitPromptRequest): void {
    const { id } = request;
    if (!id) return;
    // Without this sign of life the system itself asks the user.
    this.ipc.invoke(IPC.quit.acknowledge, { id }).catch(() => undefined);
    if (this.open?.id === id) return;
    if (this.open) this.dismiss(this.open.id);

    const dialog = this.dialog.open<QuitAnswer>(QuitConfirmDialogComponent, {
      data: request,
      ariaLabel: request.title,
      disableClose: false,
      autoFocus: 'first-tabbable',
    });
    this.open = { id, dialog };
    dialog.closed.subscribe((answer) => {
      // Closed by somebody else, it has no answer.
      if (this.open?.dialog !== dialog) return;
      this.open = undefined;
      this.respond(id, answer);
    });
  }

  /** Closes the prompt without an answer. */
  dismiss(id: string): void {
    if (this.open?.id !== id) return;
    const { dialog } = this.open;
    this.open = undefined;
    dialog.close();
  }

  private respond(id: string, answer: QuitAnswer | undefined): void {
    const quit = answer?.quit === true;
    this.ipc
      .invoke(IPC.quit.respond, { id, quit, dontAskAgain: quit && answer.dontAskAgain })
      // A lost answer does no harm: the next attempt to quit asks again.
      .catch(() => undefined);
  }
}
