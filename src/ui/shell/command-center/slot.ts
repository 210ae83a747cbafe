/*
 * Gives the command center's dialog its label, and imports its code only when `load` is called.
 */
import type { ShellDialog } from '../piece';

export const commandCenter: ShellDialog = {
  label: 'Orvane command center',
  load: () =>
    import('../../kit/command-center/command-center').then((file) => file.CommandCenterComponent),
};
