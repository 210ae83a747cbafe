/*
 * Answers the app info channel with a fresh `appInfo()` per call.
 */
import { IPC } from '#shared/channels';

import { handle } from '../handle';
import { appInfo } from './app-info';

export function registerAppRoutes(): void {
  handle(IPC.app.info, () => appInfo());
}
