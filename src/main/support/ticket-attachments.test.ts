/*
 * Follows a capture on disk from storing to removal, and tries the limits for attachments one by
 * one.
 */
import { existsSync, readFileSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

import { expect, it } from 'vitest';

import { acceptedType, removeCaptures, storeCapture } from './ticket-attachments';

const MB = 1024 * 1024;

it('keeps a capture where only the user can read it, and only until the end', async () => {
  const dataBase64 = Buffer.from('picture').toString('base64');
  // Only the part after the last slash counts, its space becomes a hyphen, and the ending matches
  // in capitals too.
  const stored = await storeCapture({ name: '../../my screen.PNG', dataBase64 });
  const { path, ...facts } = stored;
  expect(facts).toEqual({ name: 'my-screen.PNG', size: 7, mimeType: 'image/png' });
  expect(readFileSync(path, 'utf8')).toBe('picture');
  // The mask picks the rights of group and others, so a folder with mode 0o700 gives 0.
  expect(statSync(dirname(path)).mode & 0o077).toBe(0);
  await removeCaptures();
  expect(existsSync(dirname(path))).toBe(false);
});

it.each([
  ['a.exe', 1, [], 'a.exe is not a supported file type.'],
  ['a.zip', 25 * MB + 1, [], 'a.zip is larger than 25 MB.'],
  ['a.zip', 21 * MB, [30 * MB], 'Attachments come to more than 50 MB in total.'],
  ['a.exe', 1, [1, 1, 1, 1, 1], 'You can attach up to 5 files.'],
])('refuses %s of %i bytes beside %j', (name, size, others, reason) => {
  // In the third case 21 MB and 30 MB make 51. The last shows that the number of files is checked
  // before the type.
  const existing = others.map((each) => ({ name: 'other.log', size: each }));
  expect(() => acceptedType({ name, size }, existing)).toThrow(reason);
});
