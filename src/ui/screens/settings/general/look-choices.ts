/*
 * Lists the themes, modes, fonts and font sizes that can be chosen for the look of the
 * application, as plain data without logic. Each entry pairs a typed value with a label for
 * people; themes add a color and a description, modes an icon. The values are checked against the
 * shared appearance types, so a misspelt one does not compile. A value newly added to those types
 * must be added here by hand, as nothing checks that the lists are complete.
 */
import type { FontFamily, FontSize, ThemeMode, ThemeName } from '#shared/appearance';

import type { IconName } from '../../../kit/icon/icons';

/**
 * The type parameter ties each list to one set of values, so a font size cannot slip into the list
 * of modes.
 */
interface Choice<Value extends string> {
  /**
   * The identifier that goes into the settings. Renaming one means changing the shared type as
   * well.
   */
  readonly value: Value;
  /**
   * Only text to read, so it can be reworded without touching the value: 'orvane-default' is
   * labelled "Cyber Teal".
   */
  readonly label: string;
}

/**
 * The intersection adds two fields that themes alone need, which keeps Choice small for the other
 * lists.
 */
export const THEMES: readonly (Choice<ThemeName> & {
  /**
   * A CSS hex color, typed as a plain string, so the compiler does not notice a malformed one.
   */
  readonly color: string;
  readonly description: string;
})[] = [
  {
    value: 'orvane-brand',
    label: 'Orvane Brand',
    color: '#f5c518',
    description: 'The signature Orvane web colors',
  },
  {
    value: 'orvane-default',
    label: 'Cyber Teal',
    color: '#14b8a6',
    description: 'Cyber Teal & Slate',
  },
  {
    value: 'orvane-royal',
    label: 'Royal Purple',
    color: '#8b5cf6',
    description: 'Violet & Amethyst',
  },
  {
    value: 'orvane-amber',
    label: 'Midnight Amber',
    color: '#fbbf24',
    description: 'Amber & Obsidian',
  },
  {
    value: 'orvane-nordic',
    label: 'Nordic Frost',
    color: '#38bdf8',
    description: 'Slate & Ice Blue',
  },
  {
    value: 'orvane-emerald',
    label: 'Emerald Forest',
    color: '#00a650',
    description: 'Deep Green & Gold',
  },
  {
    value: 'orvane-oceanic',
    label: 'Oceanic Depth',
    color: '#d4651a',
    description: 'Teal & Warm Sand',
  },
  {
    value: 'orvane-crimson',
    label: 'Crimson Velvet',
    color: '#d32f2f',
    description: 'Deep Red & Gold',
  },
  {
    value: 'orvane-academy',
    label: 'Golden Academy',
    color: '#ffd33d',
    description: 'White & Warm Gold',
  },
  {
    value: 'orvane-cobalt',
    label: 'Cobalt Blue',
    color: '#2563eb',
    description: 'Rich Blue & Silver',
  },
  {
    value: 'orvane-graphite',
    label: 'Graphite Monolith',
    color: '#475569',
    description: 'Sleek Grays',
  },
  {
    value: 'orvane-cyberpunk',
    label: 'Neon Cyberpunk',
    color: '#f005ff',
    description: 'Magenta & Cyan',
  },
  {
    value: 'orvane-aurora',
    label: 'Midnight Aurora',
    color: '#00ffcc',
    description: 'Mint & Cyan',
  },
  {
    value: 'orvane-ruby',
    label: 'Ruby Horizon',
    color: '#ff0055',
    description: 'Crimson & Orange',
  },
  {
    value: 'orvane-vaporwave',
    label: 'Vaporwave Sunrise',
    color: '#00f2fe',
    description: 'Cyan & Pink',
  },
  {
    value: 'orvane-obsidian',
    label: 'Obsidian Onyx',
    color: '#e5e5e5',
    description: 'Pure Black & Silver',
  },
];

/**
 * The icon is typed as IconName, so a mode can only point to an icon that the kit knows.
 */
export const MODES: readonly (Choice<ThemeMode> & { readonly icon: IconName })[] = [
  { value: 'dark', label: 'Dark', icon: 'moon' },
  { value: 'light', label: 'Light', icon: 'sun' },
];

/**
 * The value is a key such as 'dm-sans' and not a CSS font family. The look picker takes the font
 * stacks from the theme service.
 */
export const FONTS: readonly Choice<FontFamily>[] = [
  { value: 'inter', label: 'Inter' },
  { value: 'plus-jakarta-sans', label: 'Plus Jakarta Sans' },
  { value: 'dm-sans', label: 'DM Sans' },
  { value: 'manrope', label: 'Manrope' },
  { value: 'sora', label: 'Sora' },
  { value: 'nunito', label: 'Nunito' },
  { value: 'raleway', label: 'Raleway' },
  { value: 'figtree', label: 'Figtree' },
];

/**
 * Sizes are named steps without a number here; the look picker gets the pixels from the theme
 * service too.
 */
export const SIZES: readonly Choice<FontSize>[] = [
  { value: 'compact', label: 'Compact' },
  { value: 'default', label: 'Default' },
  { value: 'comfortable', label: 'Comfortable' },
  { value: 'large', label: 'Large' },
];
