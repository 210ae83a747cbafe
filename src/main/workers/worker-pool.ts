import { standIn } from '../standin';

export const workerPool = standIn('The worker pool', () => ({
  disposeAll(): void {},
}));
