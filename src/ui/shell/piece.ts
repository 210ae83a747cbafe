import type { Type } from '@angular/core';

/** Loads a piece of the window's frame, once the window has shown its first screen. */
export type Piece = () => Promise<Type<unknown>>;

/** A dialog that the frame opens on demand. */
export interface ShellDialog {
  /** What screen readers call the dialog. */
  readonly label: string;
  readonly load: Piece;
  /** It waits for an answer. All others only help, and make room for the next one. */
  readonly asks?: true;
}
