/*
 * Exports a dashboard alert monitor whose `start` has an empty body.
 */
import { standIn } from '../standin';

export const dashboardAlertMonitor = standIn('The dashboard alert', () => ({
  start(): void {},
}));
