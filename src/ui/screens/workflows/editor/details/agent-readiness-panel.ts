/*
 * Lists the readiness issues of AI steps, with wording and colour that depend on how serious they
 * are. All issues come from the shared readiness service, which also supplies the blocking ones
 * separately. A single blocking issue is enough to switch the heading text and mark the host
 * element, while each row takes its icon and colour from its own level. The level is also written
 * out as hidden text, so a screen reader gets what the colour tells others.
 */
import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IconComponent } from '../../../../kit/icon/icon';
import { PanelHeadingComponent } from '../panel-heading';
import { Readiness } from '../readiness';

/** The AI steps whose agent cannot run them, or perhaps not as they were set up. */
@Component({
  selector: 'qx-agent-readiness-panel',
  imports: [IconComponent, PanelHeadingComponent, RouterLink],
  host: { '[class]': "hasErrors() ? 'has-errors' : ''" },
  template: `
    <qx-panel-heading
      title="AI agent readiness"
      [text]="
        hasErrors()
          ? 'Resolve these assignments before enabling the workflow.'
          : 'Review saved models before production use.'
      "
    >
      <a class="qx-button qx-button-small" routerLink="/agents">Manage agents</a>
    </qx-panel-heading>
    <ul>
      @for (issue of readiness.agentReadinessIssues(); track $index) {
        <li [class]="issue.level">
          <qx-icon [name]="issue.level === 'error' ? 'alert' : 'info'" [size]="15" />
          <div>
            <strong>{{ issue.stepName }}</strong>
            <p>
              <span class="qx-visually-hidden">{{ issue.level }}: </span>{{ issue.message }}
            </p>
          </div>
        </li>
      }
    </ul>
  `,
  styles: `
    :host {
      display: block;
    }

    :host(.has-errors) {
      border-color: color-mix(in srgb, var(--qx-danger) 45%, var(--qx-border));
    }

    ul {
      display: grid;
      gap: var(--qx-space-2);
      max-height: 20rem;
      margin-top: var(--qx-space-3);
      overflow: auto;
    }

    li {
      display: flex;
      align-items: start;
      gap: var(--qx-space-2);
      font-size: var(--qx-type-control);
    }

    qx-icon {
      margin-top: 0.15rem;
      color: var(--qx-warning);
    }

    .error > qx-icon {
      color: var(--qx-danger);
    }

    strong {
      font-weight: 500;
    }

    p {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      overflow-wrap: anywhere;
    }
  `,
})
export class AgentReadinessPanelComponent {
  protected readonly readiness = inject(Readiness);
  /**
   * Asks for the blocking issues only, so a list of mere warnings keeps the milder text and the
   * normal border. With two warnings and no blocking issue this is false, although the list has
   * two rows.
   */
  protected readonly hasErrors = computed(
    () => this.readiness.blockingAgentReadinessIssues().length > 0,
  );
}
