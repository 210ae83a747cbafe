/*
 * Checks the generated theme stylesheet against its source, and the contrast of the colours in
 * each theme and mode.
 */
import { THEME_MODES, VALID_THEME_NAMES } from '#shared/appearance';

import { contrast } from './color';
import { themeTokens, themesCss } from './themes';
import stored from './themes.css' with { loader: 'text' };

describe('theme classes', () => {
  it('are written from the palettes as they stand', () => {
    // Compares the whole text, so after a change to the palettes themes.css has to be written
    // again with themes.mjs.
    expect(stored).toBe(themesCss());
  });

  it('keep every text readable', () => {
    // Each pair is a text token and the surface it stands on.
    const pairs = [
      ['text-muted', 'surface-3'],
      ['text-faint', 'surface-3'],
      ['accent', 'surface-3'],
      ['danger', 'surface-3'],
      ['focus', 'surface-3'],
      ['on-primary', 'primary'],
      ['on-primary', 'primary-hover'],
      ['on-fill', 'fill'],
      ['on-fill', 'fill-hover'],
    ];
    // Gathers the failing pairs as text instead of stopping at the first, so one run names each
    // theme, mode and pair below 4.5.
    const unreadable = VALID_THEME_NAMES.flatMap((theme) =>
      THEME_MODES.flatMap((mode) => {
        const tokens = themeTokens(theme, mode);
        return pairs
          .filter(([text, surface]) => contrast(tokens[text!]!, tokens[surface!]!) < 4.5)
          .map((pair) => `${theme} ${mode}: ${pair.join(' on ')}`);
      }),
    );
    expect(unreadable).toEqual([]);
  });
});
