/*
 * Shows the records of a widget as a list, in two variants that depend on the widget's type.
 * Records pass through `feedItem` to become items; a timeline sorts these by time, and any other
 * type keeps the order of the data. Actions exist just outside the timeline: one for the whole row
 * and one for a button in it, and both end in `run`, which passes the raw record on.
 */
import { Component, computed } from '@angular/core';

import type { WidgetAction } from '#shared/dashboards/definition';
import type { DataRecord } from '#shared/dashboards/record-value';

import { actionsOf, buttonLook } from './actions-of';
import { feedItem } from './feed-items';
import { WidgetView } from './widget-view';

/** Records as a list to read: as they come, or as events with the latest first. */
@Component({
  selector: 'qx-feed-widget',
  template: `
    <ul>
      @for (item of items(); track $index) {
        <li
          [class.clickable]="rowAction()"
          [attr.tabindex]="rowAction() ? 0 : null"
          [attr.role]="rowAction() ? 'button' : null"
          (click)="run(rowAction(), item.record)"
          (keydown.enter)="run(rowAction(), item.record)"
        >
          <i class="qx-tone-{{ item.tone }}" aria-hidden="true"></i>
          <div>
            <strong [title]="item.title">{{ item.title }}</strong>
            @if (item.subtitle) {
              <p [title]="item.subtitle">{{ item.subtitle }}</p>
            }
          </div>
          @if (item.value) {
            <b>{{ item.value }}</b>
          }
          @if (item.status) {
            <span class="qx-badge qx-tone-{{ item.tone }}">{{ item.status }}</span>
          }
          @if (item.time) {
            <time [title]="item.fullTime">{{ item.time }}</time>
          }
          @if (buttonAction(); as action) {
            <button
              type="button"
              class="qx-button qx-button-small"
              [class]="buttonLook(action)"
              (click)="$event.stopPropagation(); run(action, item.record)"
              (keydown.enter)="$event.stopPropagation()"
            >
              {{ action.label || 'Action' }}
            </button>
          }
        </li>
      } @empty {
        <li class="empty">No records for the current filters</li>
      }
    </ul>
  `,
  styleUrl: './feed-widget.css',
  host: { '[class.timeline]': 'isTimeline()' },
})
export class FeedWidgetComponent extends WidgetView {
  protected readonly buttonLook = buttonLook;
  protected readonly isTimeline = computed(() => this.widget().type === 'timeline');
  /**
   * Data of another type than records counts as an empty list, which shows the message for no
   * records.
   */
  protected readonly items = computed(() => {
    const data = this.data();
    const records = data?.type === 'records' ? data.rows : [];
    const items = records.map((record) => feedItem(record, this.widget()));
    if (!this.isTimeline()) return items;
    // Items without a date go last. Two of them give -Infinity minus -Infinity, which is NaN, and
    // `|| 0` turns that into a tie so that they keep their order.
    return items.toSorted((a, b) => (b.at ?? -Infinity) - (a.at ?? -Infinity) || 0);
  });
  /**
   * Without actions here, the rows of a timeline get neither the button role nor a tab stop.
   */
  private readonly actions = computed(() => (this.isTimeline() ? [] : actionsOf(this.widget())));
  /**
   * The first action with this trigger is used; further ones have no effect in this list.
   */
  protected readonly rowAction = computed(() =>
    this.actions().find(({ trigger }) => trigger === 'on_row_click'),
  );
  /**
   * The button lies inside a row that may have an action too. It stops its click and its Enter key
   * from reaching the row, or both actions would run.
   */
  protected readonly buttonAction = computed(() =>
    this.actions().find(({ trigger }) => trigger === 'on_row_button'),
  );

  /**
   * The row's handlers are bound even when it has no action, so a missing one must be accepted
   * here.
   */
  protected run(action: WidgetAction | undefined, record: DataRecord): void {
    if (action) this.clicks.action(action, record);
  }
}
