/*
 * Invites the user to set up a connector or a database when a step has none to work with. It
 * decides this itself from the type of the step and the lists in StepResources, and draws nothing
 * when there is no reason to invite. The links carry the address of the steps tab, so that the
 * integrations page knows where to return to.
 */
import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { WorkflowStep } from '#shared/workflow/definition';

import { WorkflowEditing } from '../editing/workflow-editing';
import { isDatabaseType } from './step-kinds';
import { StepResources } from './step-resources';
import { stepsTabOf } from './workflow-address';

/**
 * The template tracks the actions by `label`, so labels must differ within one invitation. The
 * keys of `open` become query parameters and are spread after `returnTo`, which they must not
 * name.
 */
const INVITATIONS = {
  connector: {
    title: 'No external connectors yet',
    text: 'Git & GitHub is built in and ready to use above. A connector adds anything else this workflow can call — Slack, your own API, a tool your team runs. Install one and its actions appear here automatically.',
    actions: [
      { label: 'Browse connectors', open: { open: 'catalog' } },
      { label: 'Add your own API', open: { open: 'builder' } },
      { label: 'Connect a database', open: { kind: 'database', new: '1' } },
      { label: 'Connect a remote runtime', open: { open: 'mcp' } },
    ],
  },
  database: {
    title: 'Connect a database once',
    text: 'This step can use PostgreSQL, MySQL/MariaDB, Oracle, SQL Server, or SQLite. Credentials are encrypted and shared safely with dashboards and workflows.',
    actions: [{ label: 'Connect a database', open: { kind: 'database', new: '1' } }],
  },
};

/** Stands in a step that has no connector or database to work with yet, and leads to where one is set up. */
@Component({
  selector: 'qx-connect-invitation',
  imports: [RouterLink],
  template: `
    @if (invitation(); as invitation) {
      <strong>{{ invitation.title }}</strong>
      <p>{{ invitation.text }}</p>
      <div>
        @for (action of invitation.actions; track action.label) {
          <a
            class="qx-button qx-button-small"
            routerLink="/integrations"
            [queryParams]="{ returnTo: returnTo(), ...action.open }"
            >{{ action.label }}</a
          >
        }
      </div>
    }
  `,
  styleUrl: './connect-invitation.css',
})
export class ConnectInvitationComponent {
  private readonly editing = inject(WorkflowEditing);
  private readonly resources = inject(StepResources);
  readonly step = input.required<WorkflowStep>();

  /**
   * Only a list that is known to be empty invites. While a list is undefined, its length is
   * undefined too and not 0, so no invitation shows before there is an answer.
   */
  protected readonly invitation = computed(() => {
    const { connectors, connections } = this.resources;
    const { type } = this.step();
    if (isDatabaseType(type)) return connections()?.length === 0 ? INVITATIONS.database : undefined;
    if (type !== 'MCP_TOOL') return undefined;
    // Connectors from the workspace do not count. With one of those that is ready and another one
    // in a failed state, `usable` is empty and the invitation shows; one more that awaits an
    // update is enough to hide it.
    const usable = connectors()?.filter(
      ({ source, status }) =>
        source !== 'workspace' && (status === 'ready' || status === 'update-available'),
    );
    return usable?.length === 0 ? INVITATIONS.connector : undefined;
  });
  protected readonly returnTo = computed(() => stepsTabOf(this.editing.workflow()));
}
