import { messageOf } from '#shared/errors';

import { desktop } from '../../desktop/desktop';
import { getAppPaths } from '../core/paths';
import { terminal } from '../core/terminal';
import { automation } from './automation';

/**
 * Makes this process the one that runs Orvane, and starts what draws the windows. Answers false when
 * this launch was handed to the instance that runs already, or when no window can open here.
 */
export async function enter(): Promise<boolean> {
  const { app } = desktop();
  try {
    getAppPaths(); // Settles the data folder before anything reads from it.
    if (!automation.sharesMachine && !(await app.requestSingleInstance())) {
      app.exit(0);
      return false;
    }
    await app.ready();
    return true;
  } catch (error) {
    // It says in one sentence what the system lacks, and nothing has been opened yet.
    terminal.error(messageOf(error));
    app.exit(1);
    return false;
  }
}
