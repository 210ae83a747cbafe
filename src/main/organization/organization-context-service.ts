import { standIn } from '../standin';

export const organizationContextService = standIn('The organization context', () => ({
  /** Whether an organization sets up the AI agents of this computer. */
  isManaged: (): boolean => false,
  current: (): { readonly organizationName: string | null } => ({ organizationName: null }),
  start(): void {},
  stop(): void {},
}));
