import { Service, inject } from '@angular/core';
import type { CanDeactivateFn } from '@angular/router';

import { ConfirmService } from '../kit/confirm/confirm';

/** Asks before a screen is left whose terminals end with it, while a command runs in them. */
@Service()
export class RunningCommands {
  private readonly confirm = inject(ConfirmService);
  private readonly holders = new Set<() => Promise<boolean>>();
  private answer: Promise<boolean> | undefined;

  /** Until the returned function is called. */
  hold(isBusy: () => Promise<boolean>): () => void {
    this.holders.add(isBusy);
    return () => void this.holders.delete(isBusy);
  }

  /** Whoever goes on while the question is open gets the same answer. */
  mayLeave(): boolean | Promise<boolean> {
    if (this.holders.size === 0) return true;
    this.answer ??= this.ask().finally(() => (this.answer = undefined));
    return this.answer;
  }

  private async ask(): Promise<boolean> {
    const busy = await Promise.all([...this.holders].map((isBusy) => isBusy()));
    if (!busy.includes(true)) return true;
    return this.confirm.confirm({
      title: 'End what runs in the terminal?',
      message: 'A command still runs in the terminal of this workspace. Leaving ends it.',
      confirmText: 'End and leave',
      danger: true,
    });
  }
}

export const askBeforeCommandsEnd: CanDeactivateFn<unknown> = () =>
  inject(RunningCommands).mayLeave();
