import { IPC_EVENTS } from '#shared/channels';

import { desktop } from '../../desktop/desktop';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { profileService, type ProfileIdentity } from '../core/profiles';
import { mainWindow } from '../window/main-window';
import { keepPage } from '../window/page-after-restart';
import { declareQuitWithoutPrompt } from '../window/quit';
import { automation } from './automation';

const logger = createLogger('main');

const kindOf = ({ isGuest }: ProfileIdentity) => (isGuest ? 'guest' : 'account');

/**
 * Starts the application again when somebody else has signed in or out: the data that is open belongs
 * to the profile of before, and nothing of it may meet the next one. Answers whether it does.
 */
export function switchProfile(): boolean {
  if (!profileService.hasDivergedFromSession()) return false;
  const next = profileService.current();
  eventBus.publish(IPC_EVENTS.profileSwitching, { profile: kindOf(next), email: next.email });
  logger.info('Restarting at account boundary to switch workspace data safely', {
    from: kindOf(profileService.active()),
    to: kindOf(next),
  });
  keepPage(mainWindow()?.address ?? '');
  declareQuitWithoutPrompt('relaunch');
  if (!automation.endToEnd) desktop().app.relaunch();
  desktop().app.quit();
  return true;
}
