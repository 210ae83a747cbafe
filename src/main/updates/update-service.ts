import type { DesktopWindow } from '../../desktop/desktop';
import { standIn } from '../standin';

/** Checks for new versions, and tells the main window about them. */
export const createUpdateService = (_mainWindow: () => DesktopWindow | undefined) =>
  standIn('Updating Orvane', () => ({
    async checkForUpdates(_options?: { silentWhenCurrent?: boolean }): Promise<void> {},
    startAutoChecks(): void {},
    stopAutoChecks(): void {},
  }));

export type UpdateService = ReturnType<typeof createUpdateService>;
