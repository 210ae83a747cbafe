/*
 * Draws one item of the feed from its inputs and keeps no state of its own. Whether it is open is
 * decided by the parent: a click emits `toggled`, and the details appear once `open` comes back
 * changed. Open details show a command's output if the item has a command, otherwise the summary
 * of its result.
 */
import { Component, computed, input, output } from '@angular/core';

import type { ActivityItem } from '../../../services/live-agent-run';
import { IconComponent } from '../../icon/icon';
import { LoaderComponent } from '../../small/loader';
import { momentText } from '../../time/moment-text';
import { CommandOutputComponent } from './command-output';
import { itemBadge, itemIcon, itemState } from './item-presentation';

/** One thing that an agent did: a line, and on request why it did it and what came of it. */
@Component({
  selector: 'qx-activity-row',
  imports: [CommandOutputComponent, IconComponent, LoaderComponent],
  host: { '[class]': "state() + ' ' + item().kind" },
  template: `
    <button type="button" [attr.aria-expanded]="open()" (click)="toggled.emit()">
      @if (state() === 'running') {
        <qx-loader [size]="14" decorative />
      } @else {
        <qx-icon class="icon" [name]="icon()" [size]="14" />
      }
      <span class="title">{{ item().title }}</span>
      @if (badge(); as badge) {
        <span class="badge">{{ badge }}</span>
      }
      <qx-icon class="chevron" [name]="open() ? 'chevron-down' : 'chevron-right'" [size]="13" />
    </button>
    @if (open()) {
      <div class="details">
        @if (item().thought; as thought) {
          <p class="label">Reasoning</p>
          <p class="text">{{ thought }}</p>
        }
        @if (item().command; as command) {
          <qx-command-output [command]="command" [now]="now()" />
        } @else if (item().result; as result) {
          <p class="text summary">{{ result.summary }}</p>
        }
        <time>{{ time() }}</time>
      </div>
    }
  `,
  styleUrl: './activity-row.css',
})
export class ActivityRowComponent {
  readonly item = input.required<ActivityItem>();
  /**
   * Without a `booleanAttribute` transform, so it has to be bound as `[live]`; a bare attribute
   * would pass text.
   */
  readonly live = input(false);
  readonly open = input(false);
  /** In epoch milliseconds. */
  readonly now = input.required<number>();
  readonly toggled = output();

  /**
   * Also a class of the host, beside the item's kind; 'running' puts the loader in place of the
   * icon.
   */
  protected readonly state = computed(() => itemState(this.item(), this.live()));
  protected readonly icon = computed(() => itemIcon(this.item()));
  /**
   * Gets the signal itself, not its value, so a badge that never reads the clock is not computed
   * again at each tick.
   */
  protected readonly badge = computed(() => itemBadge(this.item(), this.now));
  protected readonly time = computed(() => momentText(this.item().at, 'seconds'));
}
