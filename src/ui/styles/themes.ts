import {
  THEME_MODES,
  type ThemeMode,
  type ThemeName,
  VALID_THEME_NAMES,
  getThemeBackgroundColor,
} from '#shared/appearance';

import { palettes } from '../services/theme/palettes';
import { type Oklch, contrast, fromHex, readableOn, toHex } from './color';

/**
 * How light each grey of a mode is. Its tint comes from the colour of the window, which the title bar
 * has too. From there, each layer is a step that the eye sees: frame, page, card, control.
 */
const greys = {
  dark: {
    'bg-elevated': 0.158,
    bg: 0.195,
    surface: 0.232,
    'surface-2': 0.268,
    'surface-3': 0.31,
    border: 0.315,
    'border-strong': 0.42,
    text: 0.95,
    'text-muted': 0.77,
    'text-faint': 0.65,
  },
  light: {
    'bg-elevated': 0.965,
    bg: 0.985,
    surface: 1,
    'surface-2': 0.972,
    'surface-3': 0.942,
    border: 0.915,
    'border-strong': 0.82,
    text: 0.23,
    'text-muted': 0.45,
    'text-faint': 0.54,
  },
} as const;

const statuses = {
  dark: {
    success: { l: 0.79, c: 0.16, h: 158 },
    warning: { l: 0.83, c: 0.15, h: 80 },
    danger: { l: 0.72, c: 0.17, h: 22 },
    info: { l: 0.75, c: 0.12, h: 248 },
  },
  light: {
    success: { l: 0.53, c: 0.13, h: 155 },
    warning: { l: 0.55, c: 0.13, h: 65 },
    danger: { l: 0.54, c: 0.2, h: 26 },
    info: { l: 0.54, c: 0.15, h: 252 },
  },
} as const;

const shades = {
  dark: {
    /** Lies over the window behind a dialog. */
    scrim: '#000000a6',
    soft: '0 1px 2px #0006',
    medium: '0 4px 16px -2px #0008, 0 1px 3px #0006',
    elevated: '0 24px 64px -12px #000c, 0 8px 24px -8px #0009',
  },
  light: {
    scrim: '#0f172a73',
    soft: '0 1px 2px #0f172a0f',
    medium: '0 4px 16px -4px #0f172a1f, 0 1px 3px #0f172a14',
    elevated: '0 24px 64px -16px #0f172a47, 0 8px 24px -12px #0f172a29',
  },
} as const;

/** The variables of one theme class, without their prefix. */
export function themeTokens(theme: ThemeName, mode: ThemeMode): Record<string, string> {
  const { primary, icon } = palettes[theme][mode];
  const background = getThemeBackgroundColor(theme, mode);
  const tint = fromHex(background);
  const chroma =
    tint.c < 0.002 ? 0 : Math.min(0.02, Math.max(mode === 'dark' ? 0.01 : 0.004, tint.c));
  const grey = (name: keyof (typeof greys)[ThemeMode]) => ({
    l: greys[mode][name],
    c: chroma,
    h: tint.h,
  });

  const surface3 = toHex(grey('surface-3'));
  // With room to spare, for text on tinted badges.
  const readable = (color: Oklch) => readableOn(surface3, color, 5.3);
  const hue = fromHex(primary);
  const ink = toHex({ l: 0.17, c: Math.min(hue.c, 0.03), h: hue.h });
  const textOn = (fill: string, least: number) =>
    contrast('#ffffff', fill) >= least ? '#ffffff' : ink;
  const accent = isYellow(hue) ? readableOn(surface3, hue, 4.7) : readable(hue);
  const onPrimary = textOn(primary, 4.5);
  // Filled controls carry white text where a slightly darker primary allows it. Yellow stays as it
  // is, with dark text: darker, it would be brown.
  const onFill = isYellow(hue) ? onPrimary : textOn(primary, 2.9);
  const fill = onFill === '#ffffff' ? readableOn(onFill, hue) : primary;

  return {
    bg: toHex(grey('bg')),
    'bg-elevated': toHex(grey('bg-elevated')),
    surface: toHex(grey('surface')),
    'surface-2': toHex(grey('surface-2')),
    'surface-3': surface3,
    border: toHex(grey('border')),
    'border-strong': toHex(grey('border-strong')),
    text: toHex(grey('text')),
    'text-muted': readable(grey('text-muted')),
    'text-faint': readableOn(surface3, grey('text-faint')),
    primary,
    'primary-hover': hover(primary, onPrimary === '#ffffff'),
    'primary-soft': `${primary}${mode === 'dark' ? '24' : '1a'}`,
    'on-primary': onPrimary,
    fill,
    'fill-hover': hover(fill, onFill === '#ffffff'),
    'on-fill': onFill,
    accent,
    // A red ring would say that something is wrong.
    focus: isRed(hue) ? readable(grey('text-muted')) : accent,
    success: readable(statuses[mode].success),
    warning: readable(statuses[mode].warning),
    danger: readable(statuses[mode].danger),
    info: readable(statuses[mode].info),
    'logo-bg': `linear-gradient(135deg, ${icon[0]}, ${icon[1]})`,
    'logo-color': icon[2],
    scrim: shades[mode].scrim,
    'shadow-soft': shades[mode].soft,
    'shadow-medium': shades[mode].medium,
    'shadow-elevated': shades[mode].elevated,
  };
}

const isYellow = ({ c, h }: Oklch) => c > 0.1 && h > 50 && h < 110;
const isRed = ({ c, h }: Oklch) => c > 0.1 && h > -15 && h < 32;

/** Away from the text on it, so that the text still reads; back where there is no room. */
function hover(color: string, lightText: boolean): string {
  const { l, c, h } = fromHex(color);
  if (lightText) return toHex({ l: l < 0.35 ? l + 0.09 : l - 0.05, c, h });
  return toHex({ l: l > 0.9 ? l - 0.06 : l + 0.05, c, h });
}

/** The stylesheet of all theme classes. */
export function themesCss(): string {
  const rules = VALID_THEME_NAMES.flatMap((theme) =>
    THEME_MODES.map((mode) => {
      // Bodies of older pages carry the mode alone.
      const older = theme === 'orvane-brand' ? `.qx-theme-${mode},\n` : '';
      const tokens = Object.entries(themeTokens(theme, mode));
      const lines = tokens.map(([name, value]) => `  --qx-${name}: ${value};\n`);
      return `${older}.qx-theme-${theme}-${mode} {\n  color-scheme: ${mode};\n${lines.join('')}}\n`;
    }),
  );
  return `/* Written by themes.mjs: change themes.ts or the palettes and run it again. */\n${rules.join('\n')}`;
}
