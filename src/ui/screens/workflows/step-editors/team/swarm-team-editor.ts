import { Component, computed, input, output, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

import { IconComponent } from '../../../../kit/icon/icon';
import type { ConfiguredAgent } from '../../agents/workflow-agents';
import { freeName } from '../../editing/free-name';
import type { Change } from '../../editing/workflow-editing';
import { injectRowFocus } from '../row-focus';
import { RoleCardComponent } from './role-card';
import {
  type Role,
  TEAM_SIZE,
  agentForRole,
  modeOf,
  parseRoles,
  storeRoles,
  teamText,
} from './team-roles';

const MODES = [
  {
    mode: 'parallel',
    name: 'Parallel perspectives',
    note: 'Recommended · fastest',
    about:
      'Agents work independently at the same time. Best for comparison, ideation, research, and review.',
  },
  {
    mode: 'sequential',
    name: 'Sequential handoff',
    note: 'One agent builds on the previous',
    about: 'Best when work must move through clear stages such as research, review, then writing.',
  },
] as const;

const APPROVALS = [
  { mode: 'none', name: 'No approval', about: 'Continue automatically' },
  { mode: 'between-agents', name: 'Approve each handoff', about: 'Pause between agents' },
  {
    mode: 'before-final',
    name: 'Review before final answer',
    about: 'Pause before synthesis or publishing',
  },
] as const;

type Mode = (typeof MODES)[number]['mode'];
type Approval = (typeof APPROVALS)[number]['mode'];

/** Edits a team of specialists: its task, who does what, and how they work together. */
@Component({
  selector: 'qx-swarm-editor',
  imports: [IconComponent, RoleCardComponent, RouterLink],
  templateUrl: './swarm-team-editor.html',
  styleUrl: './swarm-team-editor.css',
})
export class SwarmTeamEditorComponent {
  readonly step = input.required<WorkflowStep>();
  readonly configuredAgents = input<readonly ConfiguredAgent[]>([]);
  readonly changed = output<Change<WorkflowStep>>();

  private readonly focusRow = injectRowFocus();
  protected readonly size = TEAM_SIZE;
  protected readonly modes = MODES;
  protected readonly showsMore = signal(false);

  protected readonly roles = computed(() => parseRoles(teamText(this.step())));
  /** A team that cannot be shown as roles, such as one that a template makes in the run. */
  protected readonly unreadTeam = computed(() =>
    this.roles().length === 0 ? teamText(this.step()) : '',
  );
  protected readonly mode = computed(() => modeOf(this.step()));
  protected readonly approval = computed(() => this.text('approvalMode').toLowerCase() || 'none');
  protected readonly approvals = computed(() =>
    APPROVALS.filter(({ mode }) => mode !== 'between-agents' || this.mode() === 'sequential'),
  );
  protected readonly synthesizes = computed(() => !this.isOff('synthesize'));
  protected readonly goesOn = computed(() => !this.isOff('continueOnAgentFailure'));
  protected readonly hasContext = computed(() =>
    ['yes', 'true', '1', 'on'].includes(this.text('includeContext').toLowerCase()),
  );
  protected readonly resultNames = computed(() =>
    stepResultKeys(this.step()).map((key) => `results.${key}`),
  );

  protected readonly text = (key: string): string => plainText(this.step().inputs[key]).trim();
  /** For what is on unless somebody switches it off. */
  private readonly isOff = (key: string) => this.text(key).toLowerCase() === 'false';

  protected roleProviderId({ providerId }: Role, position: number): string | undefined {
    return providerId ?? agentForRole(this.step(), position, this.configuredAgents());
  }

  protected addRole(): void {
    this.changeRoles((roles) => {
      const isTaken = (wanted: string) => roles.some(({ name }) => name === wanted);
      const name = freeName('Specialist', isTaken, ' ');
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

  protected setMode(mode: Mode): void {
    this.changed.emit(({ inputs }) => {
      inputs['mode'] = mode;
      // Without handoffs, the approval moves to what follows the team's work.
      if (mode === 'parallel' && this.approval() === 'between-agents') {
        inputs['approvalMode'] = 'before-final';
      }
    });
  }

  protected setApproval(mode: Approval): void {
    this.setValue('approvalMode', mode);
  }

  protected toggle(key: string, isOn: boolean): void {
    this.setValue(key, String(isOn));
  }

  protected setValue(key: string, value: string): void {
    this.changed.emit(({ inputs }) => (inputs[key] = value));
  }

  protected turnRetriesOff(): void {
    this.changed.emit((step) => (step.retryCount = 0));
  }

  private changeRoles(change: (roles: readonly Role[]) => readonly Role[]): void {
    const agents = this.configuredAgents();
    this.changed.emit((step) => storeRoles(step, change(parseRoles(teamText(step))), agents));
  }
}
