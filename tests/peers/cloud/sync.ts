import type { Accounts } from './accounts';
import type { Area } from './area';

/** The copies that the user's computers keep in step. */
export function createSync(_accounts: Accounts) {
  return { routes: {} } satisfies Area;
}
