import { standIn } from '../standin';

export const marketplaceService = standIn('The marketplace', () => ({
  startUpdateChecks(): void {},
}));
