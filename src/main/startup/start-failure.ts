import { messageOf } from '#shared/errors';

import { desktop } from '../../desktop/desktop';
import { describeDiskProblem } from '../core/disk-problem';
import { terminal } from '../core/terminal';
import { automation } from './automation';

/**
 * Tells the user why Orvane cannot start: in the terminal, and in a message on the screen, because
 * most people start it from an icon.
 */
export async function reportStartFailure(error: unknown): Promise<void> {
  // What the system says of a file is no sentence yet.
  const isOfSystem = error instanceof Error && 'syscall' in error;
  const message =
    describeDiskProblem(error) ??
    `${isOfSystem ? 'Orvane cannot use a file that it needs. ' : ''}${messageOf(error)}`;
  terminal.error('Fatal initialization error:', message);
  if (automation.sharesMachine) return; // Nobody is there to read it.
  await desktop()
    .dialogs.alert('Orvane could not start.', message)
    .catch(() => {});
}
