import type { FontFamily, FontSize } from '#shared/appearance';

/** The font that a choice shows, followed by what stands in for it. */
export const fontStacks: Record<FontFamily, string> = {
  inter: 'Inter, Segoe UI Variable, Segoe UI, system-ui, sans-serif',
  'plus-jakarta-sans': 'Plus Jakarta Sans, Segoe UI Variable, system-ui, sans-serif',
  'dm-sans': 'DM Sans, Segoe UI Variable, system-ui, sans-serif',
  manrope: 'Manrope, Segoe UI Variable, system-ui, sans-serif',
  sora: 'Sora, system-ui, sans-serif',
  nunito: 'Nunito, system-ui, sans-serif',
  raleway: 'Raleway, Segoe UI, system-ui, sans-serif',
  figtree: 'Figtree, Segoe UI Variable, system-ui, sans-serif',
};

/** The root font size in pixels. Everything measured in rem grows with it. */
export const fontPixels: Record<FontSize, number> = {
  compact: 14,
  default: 16,
  comfortable: 17,
  large: 18,
};
