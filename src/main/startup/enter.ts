import { desktop } from '../../desktop/desktop';
import { getAppPaths } from '../core/paths';
import { outliveTerminal } from '../core/terminal';
import { createSplashWindow } from '../window/splash-window';
import { automation } from './automation';
import { reportStartFailure } from './start-failure';

/**
 * Makes this process the one that runs Orvane, and shows the splash. Answers false when this launch
 * was handed to the instance that runs already, or when no window can open here.
 */
export async function enter(): Promise<boolean> {
  const { app } = desktop();
  outliveTerminal();
  try {
    getAppPaths(); // Settles the data folder before anything reads from it.
    if (!automation.sharesMachine && !(await app.requestSingleInstance())) {
      app.exit(0);
      return false;
    }
    await app.ready();
    createSplashWindow();
    // Loading the rest of the program would hold it up.
    await app.windowUnderWay();
    return true;
  } catch (error) {
    // It says in one sentence what the system lacks, and nothing has been opened yet.
    await reportStartFailure(error);
    app.exit(1);
    return false;
  }
}
