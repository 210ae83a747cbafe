/*
 * Lets the user choose how a step's agents run, where the run pauses for approval, and whether two
 * further settings are on. The component keeps no copy of these settings: its computed values come
 * from the step input. A choice is emitted as a function that writes into the step's inputs, so it
 * shows only after the host has applied it and passed the new step in.
 */
import { Component, computed, input, output } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';

import type { Change } from '../../editing/workflow-editing';
import { isSwitchedOff, modeOf, settingOf } from './team-roles';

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

/** How a team works together, and where it waits for a person. */
@Component({
  selector: 'qx-teamwork',
  templateUrl: './teamwork.html',
  styleUrls: ['./team-section.css', './teamwork.css'],
})
export class TeamworkComponent {
  readonly step = input.required<WorkflowStep>();
  readonly changed = output<Change<WorkflowStep>>();

  protected readonly modes = MODES;
  protected readonly mode = computed(() => modeOf(this.step()));
  /**
   * A missing or empty setting reads as 'none', so one of the options is still marked.
   */
  protected readonly approval = computed(() => settingOf(this.step(), 'approvalMode') || 'none');
  /**
   * Parallel mode has no handoffs to approve, which leaves two of the three options there.
   */
  protected readonly approvals = computed(() =>
    APPROVALS.filter(({ mode }) => mode !== 'between-agents' || this.mode() === 'sequential'),
  );
  protected readonly synthesizes = computed(() => !isSwitchedOff(this.step(), 'synthesize'));
  protected readonly goesOn = computed(() => !isSwitchedOff(this.step(), 'continueOnAgentFailure'));

  protected setMode(mode: Mode): void {
    this.changed.emit(({ inputs }) => {
      inputs['mode'] = mode;
      // Without handoffs, the approval moves to what follows the team's work.
      if (mode === 'parallel' && this.approval() === 'between-agents') {
        // Both inputs change in one step. Left alone, 'between-agents' would stay stored while
        // approvals() no longer offers it. Going back to sequential does not restore it.
        inputs['approvalMode'] = 'before-final';
      }
    });
  }

  protected setApproval(mode: Approval): void {
    this.changed.emit(({ inputs }) => (inputs['approvalMode'] = mode));
  }

  /**
   * Writes the text "true" or "false" rather than a boolean.
   */
  protected toggle(key: string, isOn: boolean): void {
    this.changed.emit(({ inputs }) => (inputs[key] = String(isOn)));
  }
}
