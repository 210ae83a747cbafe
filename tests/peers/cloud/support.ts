import type { Accounts } from './accounts';
import type { Area } from './area';

/** The tickets of the users, their messages and ratings. */
export function createSupport(_accounts: Accounts) {
  return { routes: {} } satisfies Area;
}
