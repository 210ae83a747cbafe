import { IPC } from '#shared/channels';
import type { UpdateState } from '#shared/records/update-state';

import type { DesktopWindow } from '../../desktop/desktop';
import { standIn } from '../standin';
import { answerDirectly } from '../window/direct-command';

/** Checks for new versions, and tells the main window about them. */
export const createUpdateService = (_mainWindow: () => DesktopWindow | undefined) =>
  standIn('Updating Orvane', (missing) => {
    const answer = (
      channel: (typeof IPC.update)[keyof typeof IPC.update],
      run: () => UpdateState,
    ) => answerDirectly(channel, { failureCode: 'UPDATE_ERROR', run });
    answer(IPC.update.state, () => ({ status: 'idle' }));
    answer(IPC.update.check, missing);
    answer(IPC.update.download, missing);
    answer(IPC.update.install, missing);
    return {
      async checkForUpdates(_options?: { silentWhenCurrent?: boolean }): Promise<void> {},
      startAutoChecks(): void {},
      stopAutoChecks(): void {},
    };
  });

export type UpdateService = ReturnType<typeof createUpdateService>;
