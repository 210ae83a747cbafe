/*
 * Checks that three files of the build exist, relative to the working directory.
 */
import { existsSync } from 'node:fs';
import { expect, it } from 'vitest';

it('builds every program', () => {
  for (const file of ['dist/app/main.js', 'dist/app/bridge.js', 'dist/ui/index.html']) {
    expect(existsSync(file), file).toBe(true);
  }
});
