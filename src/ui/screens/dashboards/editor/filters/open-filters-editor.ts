import type { Dialog } from '@angular/cdk/dialog';

import type { GlobalFilter } from '#shared/dashboards/definition';

import { openDialog } from '../../../../kit/dialog/open-dialog';
import { DashboardFiltersEditorComponent } from './filters-editor';

/** Resolves with all filters of the dashboard, or with nothing when the user leaves them as they were. */
export const openFiltersEditor = (
  dialog: Dialog,
  filters: readonly GlobalFilter[],
): Promise<GlobalFilter[] | undefined> =>
  openDialog<GlobalFilter[]>(dialog, DashboardFiltersEditorComponent, {
    data: filters,
    ariaLabel: 'Dashboard filters',
  });
