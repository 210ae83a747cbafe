/*
 * Shows one widget of the active dashboard in a dialog that nearly fills the window. The opener
 * passes the widget's id and a function for clicks, while the widget and its state are read from
 * the store, so that a refresh shows here without reopening.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject } from '@angular/core';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { ToastService } from '../../../services/toast';
import { DashboardStore } from '../dashboard-store';
import { type WidgetActionEvent, WidgetHostComponent } from './widget-host';

export interface ExpandedWidget {
  readonly widgetId: string;
  /**
   * Takes no widget id, unlike WidgetActions.run, so an opener that passes the work on there has
   * to add the id itself.
   */
  run(event: WidgetActionEvent): Promise<void>;
}

/** One widget with all the room that the window has. */
@Component({
  selector: 'qx-expanded-widget',
  imports: [IconButtonComponent, WidgetHostComponent],
  host: { class: 'qx-dialog' },
  template: `
    @if (widget(); as widget) {
      <qx-widget-host
        expanded
        [widget]="widget"
        [state]="store.widgetStates().get(widget.id) ?? {}"
        (onRefresh)="store.executeWidgetQuery(widget.id)"
        (onAllow)="allow(widget.id)"
        (onActionClick)="run($event)"
      />
    }
    <button qxIconButton="x" label="Close" small (click)="dialog.close()"></button>
  `,
  styles: `
    :host {
      position: relative;
      width: min(90rem, calc(100vw - 4rem));
      height: min(56rem, calc(100vh - 4rem));
    }

    qx-widget-host {
      padding: var(--qx-space-5);
      padding-inline-end: 3.5rem;
      border: 0;
    }

    button {
      position: absolute;
      inset: var(--qx-space-5) var(--qx-space-4) auto auto;
    }
  `,
})
export class ExpandedWidgetComponent {
  private readonly data = inject<ExpandedWidget>(DIALOG_DATA);
  protected readonly store = inject(DashboardStore);
  protected readonly dialog = inject(DialogRef);
  private readonly toasts = inject(ToastService);
  /**
   * Looked up again whenever the active dashboard changes. If the widget is no longer on it, this
   * is undefined and only the close button remains.
   */
  protected readonly widget = computed(() =>
    this.store.activeDashboard()?.widgets.find(({ id }) => id === this.data.widgetId),
  );

  protected allow(id: string): void {
    void this.toasts.orTell('That did not work', () => this.store.allowWidget(id));
  }

  protected run(event: WidgetActionEvent): void {
    // They lead to another page.
    if (/^(?:drill_through|open_url)$/.test(event.actionConfig.targetType)) this.dialog.close();
    // Nothing here waits for the action. For other kinds, such as cross_filter, the dialog stays
    // open.
    void this.data.run(event);
  }
}
