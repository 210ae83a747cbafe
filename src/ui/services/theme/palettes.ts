/*
 * Holds the primary colour and the three icon colours of each theme in each mode. The table is
 * constant data: `ThemeService` looks up `palettes[theme][mode].icon` whenever it applies a look,
 * and hands the triple to `drawAppIcon`, which writes it into SVG text.
 */
import type { ThemeMode, ThemeName } from '#shared/appearance';

/** What makes a theme: its primary colour, and the gradient and mark of the application icon. */
export interface Palette {
  /**
   * Often the same as the gradient's start, but not by rule: dark `orvane-emerald` has `#00e676`
   * here and `#00a650` there. A change of one does not carry over to the other.
   */
  readonly primary: string;
  /**
   * The order counts, as `appIconSvg` takes the three apart by position. They go into SVG
   * attributes as they are, so each has to be a plain colour value.
   */
  readonly icon: readonly [start: string, end: string, mark: string];
}

/**
 * The mark of each light entry. Four dark ones (amber, academy, aurora and obsidian) have a black
 * or nearly black mark instead.
 */
const white = '#ffffff';

/**
 * Both `Record` types are complete, so a new theme name does not compile until it has a dark and a
 * light entry here.
 */
export const palettes: Record<ThemeName, Record<ThemeMode, Palette>> = {
  'orvane-brand': {
    dark: { primary: '#f5c518', icon: ['#f5c518', '#c49a0e', white] },
    light: { primary: '#d97706', icon: ['#d97706', '#b45309', white] },
  },
  'orvane-default': {
    dark: { primary: '#14b8a6', icon: ['#14b8a6', '#06b6d4', white] },
    light: { primary: '#0d9488', icon: ['#0d9488', '#0284c7', white] },
  },
  'orvane-emerald': {
    dark: { primary: '#00e676', icon: ['#00a650', '#d4a017', white] },
    light: { primary: '#006b35', icon: ['#006b35', '#b5860d', white] },
  },
  'orvane-oceanic': {
    dark: { primary: '#ff7f2a', icon: ['#d4651a', '#d4a017', white] },
    light: { primary: '#b34d10', icon: ['#b34d10', '#a07010', white] },
  },
  'orvane-crimson': {
    dark: { primary: '#ff4747', icon: ['#d32f2f', '#d4af37', white] },
    light: { primary: '#d32f2f', icon: ['#d32f2f', '#c59b27', white] },
  },
  'orvane-royal': {
    dark: { primary: '#9f6dff', icon: ['#8b5cf6', '#c084fc', white] },
    light: { primary: '#7c3aed', icon: ['#7c3aed', '#a78bfa', white] },
  },
  'orvane-amber': {
    dark: { primary: '#ffb84d', icon: ['#fbbf24', '#d97706', '#080502'] },
    light: { primary: '#d97706', icon: ['#d97706', '#fbbf24', white] },
  },
  'orvane-nordic': {
    dark: { primary: '#38bdf8', icon: ['#38bdf8', '#0ea5e9', white] },
    light: { primary: '#0284c7', icon: ['#0284c7', '#38bdf8', white] },
  },
  'orvane-academy': {
    dark: { primary: '#ffd33d', icon: ['#ffd33d', '#e0ad0d', '#0a0b10'] },
    light: { primary: '#16192c', icon: ['#16192c', '#fcdc4d', white] },
  },
  'orvane-cobalt': {
    dark: { primary: '#3b82f6', icon: ['#2563eb', '#3b82f6', white] },
    light: { primary: '#1d4ed8', icon: ['#1d4ed8', '#2563eb', white] },
  },
  'orvane-graphite': {
    dark: { primary: '#a3a3a3', icon: ['#475569', '#64748b', white] },
    light: { primary: '#334155', icon: ['#334155', '#475569', white] },
  },
  'orvane-cyberpunk': {
    dark: { primary: '#f005ff', icon: ['#f005ff', '#05e2ff', white] },
    light: { primary: '#c200cc', icon: ['#c200cc', '#00a4cc', white] },
  },
  'orvane-aurora': {
    dark: { primary: '#00ffcc', icon: ['#00ffcc', '#00b0ff', '#010a0e'] },
    light: { primary: '#00a887', icon: ['#00a887', '#0284c7', white] },
  },
  'orvane-ruby': {
    dark: { primary: '#ff0055', icon: ['#ff0055', '#ff7a00', white] },
    light: { primary: '#d60047', icon: ['#d60047', '#d97706', white] },
  },
  'orvane-vaporwave': {
    dark: { primary: '#00f2fe', icon: ['#00f2fe', '#4facfe', white] },
    light: { primary: '#0093e6', icon: ['#0093e6', '#cc0066', white] },
  },
  'orvane-obsidian': {
    dark: { primary: '#e5e5e5', icon: ['#e5e5e5', '#8f8f8f', '#000000'] },
    light: { primary: '#171717', icon: ['#171717', '#595959', white] },
  },
};
