import type { Dialog } from '@angular/cdk/dialog';

import type { DashboardDefinition, DashboardWidget } from '#shared/dashboards/definition';

import { openDialog } from '../../../../kit/dialog/open-dialog';

export interface WidgetSettingsData {
  readonly widget: DashboardWidget;
  /** As it is edited: its sections and filters are offered as choices. */
  readonly dashboard: DashboardDefinition;
}

export interface WidgetWizardData {
  /** Receives the new widget. */
  readonly targetSectionId?: string | undefined;
}

/** Resolves with the changed widget, or with nothing when the user leaves it as it was. */
export async function openWidgetSettings(
  dialog: Dialog,
  data: WidgetSettingsData,
): Promise<DashboardWidget | undefined> {
  const { WidgetPropertiesDrawerComponent } = await import('./settings/widget-properties-drawer');
  return openDialog<DashboardWidget>(dialog, WidgetPropertiesDrawerComponent, {
    data,
    ariaLabel: 'Widget Settings',
    autoFocus: '.qx-input',
  });
}

/** Resolves with a new widget, or with nothing when the user leaves without one. */
export async function openWidgetWizard(
  dialog: Dialog,
  data: WidgetWizardData = {},
): Promise<DashboardWidget | undefined> {
  const { WidgetWizardDialogComponent } = await import('./wizard/widget-wizard-dialog');
  return openDialog<DashboardWidget>(dialog, WidgetWizardDialogComponent, {
    data,
    ariaLabel: 'Add Widget',
  });
}
