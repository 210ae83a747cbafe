/*
 * Describes the update screens to the shell. Each component is imported only when its loader is
 * called, so the shell can refer to them without loading them.
 */
import type { Piece, ShellDialog } from '../piece';

export const updateBanner: Piece = () =>
  import('./update-banner').then((file) => file.UpdateBannerComponent);

export const updateReady: ShellDialog = {
  label: 'Update ready',
  load: () => import('./update-dialog').then((file) => file.UpdateDialogComponent),
  asks: true,
};

export const updateRequired: ShellDialog = {
  label: 'Required update',
  load: () => import('./update-required').then((file) => file.UpdateRequiredComponent),
  asks: true,
};
