import { Injectable, signal } from '@angular/core';

import type { TerminalCommand } from './terminal-tab';

/** Whether the terminals of a workspace show. Once started, their shells go on out of sight. */
@Injectable()
export class TerminalDock {
  private readonly state = {
    isStarted: signal(false),
    isOpen: signal(false),
    command: signal<TerminalCommand | null>(null),
  };
  private before: Element | null = null;

  readonly isStarted = this.state.isStarted.asReadonly();
  readonly isOpen = this.state.isOpen.asReadonly();
  readonly command = this.state.command.asReadonly();

  toggle(): void {
    if (this.isOpen()) this.hide();
    else this.show();
  }

  /** The focus goes back to where it was. */
  hide(): void {
    this.state.isOpen.set(false);
    if (this.before instanceof HTMLElement) this.before.focus();
  }

  run(command: string): void {
    this.show();
    this.state.command.update((last) => ({ id: (last?.id ?? 0) + 1, command }));
  }

  private show(): void {
    if (!this.isOpen()) this.before = document.activeElement;
    this.state.isStarted.set(true);
    this.state.isOpen.set(true);
  }
}
