import type { ShellDialog } from '../piece';

export const health: ShellDialog = {
  label: 'System health',
  load: () => import('./system-health-dialog').then((file) => file.SystemHealthDialogComponent),
};
