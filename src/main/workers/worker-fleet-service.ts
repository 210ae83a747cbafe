/*
 * Provides a worker fleet service whose `shutdown` does nothing.
 */
import { standIn } from '../standin';

export const workerFleetService = standIn('The worker fleet', () => ({
  shutdown(): void {},
}));
