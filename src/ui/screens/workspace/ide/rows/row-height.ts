import { type Signal, computed, inject } from '@angular/core';

import { fontPixels } from '../../../../services/theme/fonts';
import { ThemeService } from '../../../../services/theme/theme';

/** The height of rows in pixels, which grow with the application's font. */
export function injectRowHeight(rem: number): Signal<number> {
  const theme = inject(ThemeService);
  return computed(() => Math.round(fontPixels[theme.fontSize()] * rem));
}
