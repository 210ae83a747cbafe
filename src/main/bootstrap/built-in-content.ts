import type { Seeder } from './seeders';

/** All built-in sets, in the order in which they are written. Content adds a line here. */
export const BUILT_IN_CONTENT: readonly Seeder[] = [];
