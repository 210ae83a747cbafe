/*
 * Checks names against a platform passed as an argument, so the Windows rules run on any system.
 */
import { expect, it } from 'vitest';

import { checkFileName } from './check-file-name';

it('takes the names that the system takes', () => {
  expect(checkFileName('what?.txt', 'linux')).toBe('what?.txt');
  expect(() => checkFileName('what?.txt', 'win32')).toThrow('A name cannot hold "?".');
  expect(() => checkFileName('..', 'linux')).toThrow('Type a name.');
});
