/*
 * Lists the values that the look of the application may take, and the colour behind each theme in
 * each mode. The union types are derived from the lists, so a new value is added to its list
 * alone. `getThemeBackgroundColor` accepts any text, holds it to the lists and falls back to
 * `DEFAULT_APPEARANCE`.
 */
import { oneOf } from '#shared/one-of';

/** The themes, in the order in which they are offered. */
export const VALID_THEME_NAMES = [
  'orvane-brand',
  'orvane-default',
  'orvane-emerald',
  'orvane-oceanic',
  'orvane-crimson',
  'orvane-royal',
  'orvane-amber',
  'orvane-nordic',
  'orvane-academy',
  'orvane-cobalt',
  'orvane-graphite',
  'orvane-cyberpunk',
  'orvane-aurora',
  'orvane-ruby',
  'orvane-vaporwave',
  'orvane-obsidian',
] as const;
export type ThemeName = (typeof VALID_THEME_NAMES)[number];

export const THEME_MODES = ['dark', 'light'] as const;
export type ThemeMode = (typeof THEME_MODES)[number];

export const FONT_FAMILIES = [
  'inter',
  'plus-jakarta-sans',
  'dm-sans',
  'manrope',
  'sora',
  'nunito',
  'raleway',
  'figtree',
] as const;
export type FontFamily = (typeof FONT_FAMILIES)[number];

export const FONT_SIZES = ['compact', 'default', 'comfortable', 'large'] as const;
export type FontSize = (typeof FONT_SIZES)[number];

/**
 * The theme and mode given here also replace unknown ones in `getThemeBackgroundColor`.
 */
export const DEFAULT_APPEARANCE = {
  theme: 'orvane-brand',
  themeMode: 'dark',
  font: 'inter',
  fontSize: 'default',
} as const;

/**
 * The type demands both colours for each name, so a theme added to `VALID_THEME_NAMES` does not
 * compile until it has its entry here.
 */
const BACKGROUNDS: Readonly<Record<ThemeName, Readonly<Record<ThemeMode, string>>>> = {
  'orvane-brand': { light: '#f8fafc', dark: '#05070a' },
  'orvane-default': { light: '#f8fafc', dark: '#03070b' },
  'orvane-emerald': { light: '#f0faf4', dark: '#000603' },
  'orvane-oceanic': { light: '#fdf7f3', dark: '#060302' },
  'orvane-crimson': { light: '#fdfaf9', dark: '#050101' },
  'orvane-royal': { light: '#faf5ff', dark: '#05020a' },
  'orvane-amber': { light: '#fefaf0', dark: '#040201' },
  'orvane-nordic': { light: '#f4f8fb', dark: '#03060a' },
  'orvane-academy': { light: '#f8fafc', dark: '#090a0f' },
  'orvane-cobalt': { light: '#f8fafc', dark: '#02050f' },
  'orvane-graphite': { light: '#f1f5f9', dark: '#050505' },
  'orvane-cyberpunk': { light: '#fcf5ff', dark: '#090114' },
  'orvane-aurora': { light: '#f2fcfb', dark: '#010a0e' },
  'orvane-ruby': { light: '#fff5f7', dark: '#0a0104' },
  'orvane-vaporwave': { light: '#f5faff', dark: '#090312' },
  'orvane-obsidian': { light: '#f7f7f7', dark: '#000000' },
};

/** The colour that a window shows before its page has drawn. */
export function getThemeBackgroundColor(theme: string, mode: string): string {
  // Theme and mode fall back separately: 'orvane-ruby' with 'dusk' keeps its theme, takes the mode
  // 'dark' and gives '#0a0104'.
  const colors = BACKGROUNDS[oneOf(theme, VALID_THEME_NAMES, DEFAULT_APPEARANCE.theme)];
  return colors[oneOf(mode, THEME_MODES, DEFAULT_APPEARANCE.themeMode)];
}
