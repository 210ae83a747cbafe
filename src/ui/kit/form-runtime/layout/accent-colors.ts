import { contrast } from '../../../styles/color';

/** The colour that a form has chosen for itself, as the theme's variables for filled controls. */
export function accentColors(color: string | null | undefined): Record<string, string> {
  if (!color || !/^#[\da-f]{6}$/i.test(color)) return {};
  const isDark = contrast(color, '#ffffff') > contrast(color, '#000000');
  return { '--qx-fill': color, '--qx-on-fill': isDark ? '#ffffff' : '#000000' };
}
