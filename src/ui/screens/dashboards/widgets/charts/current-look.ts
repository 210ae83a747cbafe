import { Service, computed, inject } from '@angular/core';

import { ThemeService } from '../../../../services/theme/theme';
import { readChartLook } from './chart-look';

/** What charts take from the window now. Reading it lays the page out anew, so all share one answer. */
@Service()
export class CurrentLook {
  private readonly theme = inject(ThemeService);

  readonly look = computed(() => {
    this.theme.font();
    this.theme.fontSize();
    return readChartLook(this.theme.themeMode());
  });
}
