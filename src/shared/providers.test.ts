/*
 * Pins which model names are accepted and how a list of them is reduced.
 */
import { expect, it } from 'vitest';

import { isValidModelName, sanitizeModelNames } from '#shared/providers';

// The 121 characters are one more than the limit allows.
it.each([
  [' gpt-4o ', true],
  ['llama3.1:8b', true],
  ['vendor/model', true],
  ['x', false],
  ['x'.repeat(121), false],
  ['two words', false],
  ['modèle', false],
])('judges the model name "%s"', (name, valid) => {
  expect(isValidModelName(name)).toBe(valid);
});

// Duplicates are found after trimming, and case still distinguishes names.
it('keeps each valid model name once', () => {
  expect(sanitizeModelNames(['llama3', ' llama3 ', 'Llama3', 'a b'])).toEqual(['llama3', 'Llama3']);
});
