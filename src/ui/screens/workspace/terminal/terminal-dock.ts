import { Injectable, signal } from '@angular/core';

/** Whether the terminals of a workspace show. Once started, their shells go on out of sight. */
@Injectable()
export class TerminalDock {
  private readonly state = {
    isStarted: signal(false),
    isOpen: signal(false),
  };
  private before: Element | null = null;

  readonly isStarted = this.state.isStarted.asReadonly();
  readonly isOpen = this.state.isOpen.asReadonly();

  toggle(): void {
    if (this.isOpen()) this.hide();
    else this.show();
  }

  /** The focus goes back to where it was. */
  hide(): void {
    this.state.isOpen.set(false);
    if (this.before instanceof HTMLElement) this.before.focus();
  }

  private show(): void {
    if (!this.isOpen()) this.before = document.activeElement;
    this.state.isStarted.set(true);
    this.state.isOpen.set(true);
  }
}
