import { Injectable } from '@angular/core';

/** What a shell writes to. */
export interface ScreenTarget {
  readonly columns: number;
  readonly rows: number;
  write(data: string): void;
  clear(): void;
  fit(): void;
  focus(): void;
}

const MOST_CHUNKS = 500;

/** The screens of the tabs. What a shell writes before its screen is there waits for it, in order. */
@Injectable()
export class TerminalScreens {
  private readonly screens = new Map<number, ScreenTarget>();
  private readonly waiting = new Map<number, string[]>();

  attach(tabId: number, screen: ScreenTarget): void {
    this.screens.set(tabId, screen);
    for (const data of this.waiting.get(tabId) ?? []) screen.write(data);
    this.waiting.delete(tabId);
  }

  write(tabId: number, data: string): void {
    const screen = this.screens.get(tabId);
    if (screen) screen.write(data);
    else this.waiting.set(tabId, [...(this.waiting.get(tabId) ?? []), data].slice(-MOST_CHUNKS));
  }

  of(tabId: number): ScreenTarget | undefined {
    return this.screens.get(tabId);
  }

  forget(tabId: number): void {
    this.screens.delete(tabId);
    this.waiting.delete(tabId);
  }
}
