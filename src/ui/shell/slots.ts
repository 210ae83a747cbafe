import type { Type } from '@angular/core';

/**
 * What other areas of the application add to the frame of a window. Each adds one line here; its
 * code loads after the window has shown its first screen, and a slot without a line shows nothing.
 */
type Load = () => Promise<Type<unknown>>;

/** Over the screens of every window, in document order: toasts, agent requests, update prompts, tours, bug reports. */
export const windowPieces: readonly Load[] = [
  () => import('./toasts/notification-toasts').then((file) => file.NotificationToastsComponent),
  () => import('./updates/update-banner').then((file) => file.UpdateBannerComponent),
];

/** Above the content of the main window: the execution rail, the offline banner. */
export const contentBars: readonly Load[] = [
  () => import('./network/offline-banner').then((file) => file.OfflineBannerComponent),
];

interface ShellDialog {
  /** What screen readers call the dialog. */
  readonly label: string;
  readonly load: Load;
}

export type ShellDialogName =
  | 'commandCenter'
  | 'shortcuts'
  | 'tourWelcome'
  | 'tourHub'
  | 'health'
  | 'updateReady'
  | 'updateRequired';

/** Dialogs that the frame opens on demand. A button that opens one shows once the dialog is here. */
export const shellDialogs: Readonly<Partial<Record<ShellDialogName, ShellDialog>>> = {
  updateReady: {
    label: 'Update ready',
    load: () => import('./updates/update-dialog').then((file) => file.UpdateDialogComponent),
  },
  updateRequired: {
    label: 'Required update',
    load: () => import('./updates/update-required').then((file) => file.UpdateRequiredComponent),
  },
};
