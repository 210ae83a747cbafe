import type { Accounts } from './accounts';
import type { Area } from './area';

/** What people published for others to install. */
export function createMarketplace(_accounts: Accounts) {
  return { routes: {} } satisfies Area;
}
