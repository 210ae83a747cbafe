import { standIn } from '../standin';

export const managedOAuthService = standIn('Sign-in to connected services', () => ({
  shutdown(): void {},
}));
