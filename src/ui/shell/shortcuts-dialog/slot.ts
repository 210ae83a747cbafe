/*
 * Describes the cheatsheet for the shell, which loads its code on demand.
 */
import type { ShellDialog } from '../piece';

export const shortcuts: ShellDialog = {
  label: 'Keyboard shortcuts cheatsheet',
  load: () => import('./shortcuts-dialog').then((file) => file.ShortcutsDialogComponent),
};
