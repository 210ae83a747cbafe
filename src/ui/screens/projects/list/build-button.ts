/*
 * Draws the one button that moves a project on, with the action and label found in its state from
 * ProjectProgress. A click goes to ProjectRowActions.build, and is kept from bubbling to elements
 * around the button that have a click of their own, as the project card does. While the project is
 * busy the button is only marked aria-disabled, so it keeps its focus and clicks still arrive;
 * build ignores them.
 */
import { Component, booleanAttribute, computed, inject, input } from '@angular/core';

import type { Project } from '#shared/records/project';

import { IconComponent } from '../../../kit/icon/icon';
import type { IconName } from '../../../kit/icon/icons';
import { ProjectProgress } from './project-progress';
import { ProjectRowActions } from './project-row-actions';

/**
 * Holds just the actions with an icon of their own. Others, such as 'resume', find no entry and
 * the template falls back on 'play'.
 */
const ICONS: Readonly<Record<string, IconName>> = { pause: 'pause', retry: 'retry' };

/** Does what the project needs next; nothing is drawn when that is nothing. */
@Component({
  selector: 'qx-build-button',
  imports: [IconComponent],
  template: `
    @let current = state();
    @if (current?.action; as action) {
      <button
        type="button"
        class="qx-button"
        [tabindex]="small() ? -1 : 0"
        [class.qx-button-small]="small()"
        [class.starts]="action !== 'pause'"
        [attr.aria-label]="current?.actionLabel + ' — ' + project().name"
        [attr.aria-disabled]="actions.busy().has(project().id) || null"
        [title]="small() ? current?.actionLabel : ''"
        (click)="$event.stopPropagation(); actions.build(project())"
      >
        <qx-icon [name]="icons[action] ?? 'play'" [size]="small() ? 12 : 13" />
        @if (!small()) {
          <span>{{ current?.actionLabel }}</span>
        }
      </button>
    }
  `,
  styles: `
    :host {
      display: inline-flex;
      min-width: 0;
    }

    button {
      min-width: 0;
    }

    .starts:not([aria-disabled='true']) qx-icon {
      color: var(--qx-accent);
    }

    span {
      overflow: hidden;
      text-overflow: ellipsis;
    }
  `,
})
export class BuildButtonComponent {
  private readonly progress = inject(ProjectProgress);
  protected readonly actions = inject(ProjectRowActions);

  readonly project = input.required<Project>();
  /** Shows its icon alone, in a row that Tab passes over. */
  readonly small = input(false, { transform: booleanAttribute });

  protected readonly icons = ICONS;
  /**
   * Undefined until the state has been loaded, and then no button is drawn.
   */
  protected readonly state = computed(() => this.progress.of(this.project().id));
}
