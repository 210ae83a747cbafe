import type { Type } from '@angular/core';

/**
 * What other areas of the application add to the frame of a window. Each adds one line here; its
 * code loads after the window has shown its first screen, and a slot without a line shows nothing.
 */
type Load = () => Promise<Type<unknown>>;

/** Over the screens of every window, in document order: toasts, agent requests, update prompts, tours, bug reports. */
export const windowPieces: readonly Load[] = [];

/** Above the content of the main window: the execution rail, the offline banner. */
export const contentBars: readonly Load[] = [];

interface ShellDialog {
  /** What screen readers call the dialog. */
  readonly label: string;
  readonly load: Load;
}

/** Dialogs that the frame opens on demand. A button that opens one shows once the dialog is here. */
export const shellDialogs: {
  readonly commandCenter?: ShellDialog;
  readonly shortcuts?: ShellDialog;
  readonly tourWelcome?: ShellDialog;
  readonly tourHub?: ShellDialog;
  readonly health?: ShellDialog;
} = {};

export type ShellDialogName = keyof typeof shellDialogs;
