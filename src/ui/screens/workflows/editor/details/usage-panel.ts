/*
 * Shows a card with what uses the open workflow: a total, a line of advice and one row for each
 * user. The data comes from WorkflowRecords, and this component loads nothing itself. The badge
 * and the advice follow usageTotal, while the rows are built from the lists in the usage record,
 * so both change together when a new record is set or the selection changes.
 */
import { Component, computed, inject } from '@angular/core';

import type { WorkflowUsageItem } from '#shared/records/workflow';

import { StatusBadgeComponent } from '../../../../kit/badge/status-badge';
import { IconComponent } from '../../../../kit/icon/icon';
import type { IconName } from '../../../../kit/icon/icons';
import { PanelHeadingComponent } from '../panel-heading';
import { WorkflowRecords } from './workflow-records';

/**
 * Keyed by the kind of a usage item, so a kind added to that type does not compile until it has an
 * icon and a name here.
 */
const KINDS: Record<WorkflowUsageItem['kind'], { readonly icon: IconName; readonly name: string }> =
  {
    app: { icon: 'apps', name: 'App' },
    schedule: { icon: 'calendar', name: 'Schedule' },
    webhook: { icon: 'link', name: 'Webhook' },
    email: { icon: 'message', name: 'E-mail trigger' },
    workflow: { icon: 'workflow', name: 'Workflow' },
  };

/** What runs the workflow. None of it may be left without one. */
@Component({
  selector: 'qx-usage-panel',
  imports: [IconComponent, PanelHeadingComponent, StatusBadgeComponent],
  template: `
    <qx-panel-heading title="Used by" [text]="about()">
      <span class="qx-badge" [class.qx-tone-primary]="records.usageTotal() > 0">{{
        records.usageTotal()
      }}</span>
    </qx-panel-heading>
    @if (items().length > 0) {
      <ul>
        @for (item of items(); track item.kind + item.id) {
          <li>
            <qx-icon [name]="kinds[item.kind].icon" [size]="16" />
            <div>
              <strong>{{ item.name }}</strong>
              <span>{{ kinds[item.kind].name }} · {{ item.detail }}</span>
            </div>
            <qx-status-badge plain [status]="item.enabled ? 'ENABLED' : 'DISABLED'" />
          </li>
        }
      </ul>
    }
  `,
  styles: `
    :host {
      display: block;
    }

    ul {
      margin-top: var(--qx-space-3);
    }

    li {
      display: flex;
      align-items: center;
      gap: var(--qx-space-3);
      padding-block: var(--qx-space-2);
      border-top: 1px solid var(--qx-border);
    }

    qx-icon {
      color: var(--qx-text-muted);
    }

    li > div {
      flex: 1;
      min-width: 0;
    }

    strong,
    li div > span {
      display: block;
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    strong {
      font-size: var(--qx-type-control);
      font-weight: 500;
    }

    li div > span {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }
  `,
})
export class UsagePanelComponent {
  protected readonly records = inject(WorkflowRecords);
  protected readonly kinds = KINDS;
  /**
   * Depends on the total alone: 0 gives the second text, 1 or more the warning about Delete.
   */
  protected readonly about = computed(() =>
    this.records.usageTotal() > 0
      ? 'Delete is blocked until these references are reassigned or removed.'
      : 'No apps, schedules, webhooks, or email triggers use this workflow yet.',
  );
  /**
   * Joins the lists in a fixed order of kinds and keeps the order inside each. Two apps and one
   * webhook give three rows, with the webhook last. Without a usage record the result is empty and
   * the list is not rendered. Rows are tracked by kind and id together, so an app and a schedule
   * may share an id.
   */
  protected readonly items = computed(() => {
    const usage = this.records.usage();
    if (!usage) return [];
    const { apps, schedules, webhooks, emailTriggers, workflows } = usage;
    return [...apps, ...schedules, ...webhooks, ...emailTriggers, ...workflows];
  });
}
