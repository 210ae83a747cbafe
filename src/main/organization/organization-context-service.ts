import { standIn } from '../standin';

export const organizationContextService = standIn('The organization context', () => ({
  start(): void {},
  stop(): void {},
}));
