import type { Accounts } from './accounts';
import type { Area } from './area';

/** Hands on to Orvane what outside services and people send it. */
export function createRelay(_accounts: Accounts) {
  return { routes: {} } satisfies Area;
}
