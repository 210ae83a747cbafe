/*
 * Draws one app of the grid as a card from a single ListedApp, and keeps no state of its own. The
 * names of workflow, form and category come ready-made in the item; an empty one is shown as a
 * dash, or, for the category, leaves its badge out. Run counts are not part of the item, so the
 * template asks AppStore for them by the app's id. The run button gets the whole item, and a click
 * on the counts hands that same item to AppActions.
 */
import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import { RunsButtonComponent } from '../../../kit/activity/history/runs-button';
import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { momentText } from '../../../kit/time/moment-text';
import { AppStore } from '../../../services/app-store';
import { AppActions } from './app-actions';
import { AppAvatarComponent } from './app-avatar';
import type { ListedApp } from './listed-app';
import { RunButtonComponent } from './run-button';

/** An app of the grid: what it does, and the button that does it. */
@Component({
  selector: 'qx-app-card',
  imports: [
    AppAvatarComponent,
    RouterLink,
    RunButtonComponent,
    RunsButtonComponent,
    StatusBadgeComponent,
  ],
  template: `
    @let app = item().app;
    <header>
      <qx-app-avatar [class.off]="!app.enabled" [name]="app.name" />
      <div>
        <div class="title">
          <a
            class="name"
            tabindex="-1"
            [title]="app.name"
            [routerLink]="['/apps', app.id, 'edit']"
            >{{ app.name }}</a
          >
          <qx-status-badge plain [status]="app.enabled ? 'ACTIVE' : 'INACTIVE'" />
        </div>
        @if (item().categoryName) {
          <span class="qx-badge">{{ item().categoryName }}</span>
        }
      </div>
    </header>
    <p [class.none]="!app.description">{{ app.description || 'No description provided' }}</p>
    <dl>
      <div>
        <dt>Workflow</dt>
        <dd [title]="item().workflowName">{{ item().workflowName || '—' }}</dd>
      </div>
      <div>
        <dt>Form</dt>
        <dd [title]="item().formName">{{ item().formName || '—' }}</dd>
      </div>
    </dl>
    <footer>
      <qx-run-button [item]="item()" />
      <dl>
        <div>
          <dt>Runs</dt>
          <dd>
            <qx-runs-button
              [name]="app.name"
              [runs]="store.statsFor(app.id)"
              (open)="actions.openRunHistory(item())"
            />
          </dd>
        </div>
        <div>
          <dt>Updated</dt>
          <dd>{{ updated() }}</dd>
        </div>
      </dl>
    </footer>
  `,
  styleUrl: './app-card.css',
})
export class AppCardComponent {
  /**
   * Protected rather than private, because the template reads it; so is the next one.
   */
  protected readonly store = inject(AppStore);
  protected readonly actions = inject(AppActions);

  /**
   * Reading a required input before the parent has bound it throws, so it is read in the template
   * and inside computed, not while the class is being built.
   */
  readonly item = input.required<ListedApp>();

  /**
   * Worked out again when another item comes in, not at each check of the view.
   */
  protected readonly updated = computed(() => momentText(this.item().app.updatedAt, 'day'));
}
