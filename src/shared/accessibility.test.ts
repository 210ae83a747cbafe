/*
 * Checks that malformed preferences fall back to the defaults and valid ones are kept.
 */
import { expect, test } from 'vitest';

import {
  DEFAULT_ACCESSIBILITY_PREFERENCES,
  normalizeAccessibilityPreferences,
} from '#shared/accessibility';

// Near misses such as "true", 0 and "Reduce" are not converted; each leaves its default.
test.each([
  [undefined, {}],
  ['reduce', {}],
  [{ largeTargets: 'true', enhancedFocus: 0, motion: 'Reduce' }, {}],
  [
    { motion: 'reduce', contrast: 'high', enhancedFocus: false, largeTargets: true },
    { motion: 'reduce', contrast: 'high', enhancedFocus: false, largeTargets: true },
  ],
])('%j', (given, kept) => {
  expect(normalizeAccessibilityPreferences(given)).toEqual({
    ...DEFAULT_ACCESSIBILITY_PREFERENCES,
    ...kept,
  });
});
