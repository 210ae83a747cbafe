/*
 * Shows the specialists of a step as cards and lets them be added, removed and changed. The team
 * is stored as a text: `roles` parses it for display, while `changeRoles` parses it again inside
 * the emitted change, applies the edit and stores the result through `storeRoles`. An edit thus
 * starts from the step that the change is given, not from the roles on screen.
 */
import { Component, computed, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';

import { counted } from '#shared/text/counted';
import type { WorkflowStep } from '#shared/workflow/definition';

import { IconComponent } from '../../../../kit/icon/icon';
import type { ConfiguredAgent } from '../../agents/workflow-agents';
import { freeName } from '../../editing/free-name';
import type { Change } from '../../editing/workflow-editing';
import { injectRowFocus } from '../row-focus';
import { RoleCardComponent } from './role-card';
import { type Role, TEAM_SIZE, agentForRole, parseRoles, storeRoles, teamText } from './team-roles';

/** Who belongs to a team, and what each of them does. */
@Component({
  selector: 'qx-expert-team',
  imports: [IconComponent, RoleCardComponent, RouterLink],
  templateUrl: './expert-team.html',
  styleUrls: ['./team-section.css', './expert-team.css'],
})
export class ExpertTeamComponent {
  readonly step = input.required<WorkflowStep>();
  readonly agents = input.required<readonly ConfiguredAgent[]>();
  readonly changed = output<Change<WorkflowStep>>();

  private readonly focusRow = injectRowFocus();
  protected readonly counted = counted;
  protected readonly size = TEAM_SIZE;

  /**
   * Entries without a name or instructions are skipped and at most 12 are kept. Positions count
   * the kept roles, and `changeRoles` parses in the same way, so an index means the same role in
   * both.
   */
  protected readonly roles = computed(() => parseRoles(teamText(this.step())));
  /** A team that cannot be shown as roles, such as one that a template makes in the run. */
  protected readonly unreadTeam = computed(() =>
    this.roles().length === 0 ? teamText(this.step()) : '',
  );

  /**
   * A role's own agent wins even when it is no longer among the agents, which lets the card report
   * it as gone.
   */
  protected roleProviderId({ providerId }: Role, position: number): string | undefined {
    return providerId ?? agentForRole(this.step(), position, this.agents());
  }

  protected addRole(): void {
    this.changeRoles((roles) => {
      const isTaken = (wanted: string) => roles.some(({ name }) => name === wanted);
      const name = freeName('Specialist', isTaken, ' ');
      // The empty instructions do not stay empty: `storeRoles` writes a stock sentence in their
      // place, without which the next parse would drop the role.
      return [...roles, { name, instructions: '' }];
    });
    this.focusRow(Infinity);
  }

  protected removeRole(index: number): void {
    this.changeRoles((roles) => roles.toSpliced(index, 1));
    this.focusRow(index);
  }

  protected updateRole(index: number, change: Partial<Role>): void {
    this.changeRoles((roles) =>
      roles.map((role, at) => (at === index ? { ...role, ...change } : role)),
    );
  }

  private changeRoles(change: (roles: readonly Role[]) => readonly Role[]): void {
    // Read outside the emitted function, so the change works with the agents as they were at the
    // edit.
    const agents = this.agents();
    this.changed.emit((step) => storeRoles(step, change(parseRoles(teamText(step))), agents));
  }
}
