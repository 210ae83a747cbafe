import { messageOf } from '#shared/errors';

import { desktop } from '../../desktop/desktop';
import { terminal } from '../core/terminal';
import { automation } from './automation';

/**
 * Tells the user why Orvane cannot start: in the terminal, and in a message on the screen, because
 * most people start it from an icon.
 */
export async function reportStartFailure(error: unknown): Promise<void> {
  const message = messageOf(error);
  terminal.error('Fatal initialization error:', message);
  if (automation.sharesMachine) return; // Nobody is there to read it.
  await desktop()
    .dialogs.alert('Orvane could not start.', message)
    .catch(() => {});
}
