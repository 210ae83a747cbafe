import { defineConfig } from 'vitest/config';

/** Each file gets a page of its own, but no process of its own: starting those takes longer than the tests. */
export default defineConfig({ test: { pool: 'vmForks' } });
