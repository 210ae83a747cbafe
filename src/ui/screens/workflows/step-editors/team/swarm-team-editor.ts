/*
 * Frames the editor of a team step and puts its stored settings into words for the template.
 * Settings are read through the helpers of team-roles, which trim and lower-case them, so " Last "
 * counts as "last". Like the child editors it takes the step as an input and emits changes instead
 * of writing to it.
 */
import { Component, computed, input, output, signal } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

import { IconComponent } from '../../../../kit/icon/icon';
import type { ConfiguredAgent } from '../../agents/workflow-agents';
import type { Change } from '../../editing/workflow-editing';
import { ExpertTeamComponent } from './expert-team';
import { isSwitchedOff, modeOf, settingOf } from './team-roles';
import { TeamworkComponent } from './teamwork';

/** Edits a team of specialists: its task, who does what, and how they work together. */
@Component({
  selector: 'qx-swarm-editor',
  imports: [ExpertTeamComponent, IconComponent, TeamworkComponent],
  templateUrl: './swarm-team-editor.html',
  styleUrls: ['./team-section.css', './swarm-team-editor.css'],
})
export class SwarmTeamEditorComponent {
  readonly step = input.required<WorkflowStep>();
  readonly configuredAgents = input<readonly ConfiguredAgent[]>([]);
  readonly changed = output<Change<WorkflowStep>>();

  /**
   * Lives in the component and not in the step, so a new instance starts with it closed.
   */
  protected readonly showsMore = signal(false);
  protected readonly mode = computed(() => modeOf(this.step()));
  /**
   * "last" is compared first, then "false" means individual results. Anything else, a missing
   * setting included, means a final synthesis.
   */
  protected readonly ending = computed(() => {
    if (settingOf(this.step(), 'synthesize') === 'last') return 'Last text as it is';
    return isSwitchedOff(this.step(), 'synthesize') ? 'Individual results' : 'Final synthesis';
  });
  /**
   * The reverse of `isSwitchedOff`: this is off unless one of the four words is stored.
   */
  protected readonly hasContext = computed(() =>
    ['yes', 'true', '1', 'on'].includes(settingOf(this.step(), 'includeContext')),
  );
  protected readonly resultNames = computed(() =>
    stepResultKeys(this.step()).map((key) => `results.${key}`),
  );

  protected setValue(key: string, value: string): void {
    this.changed.emit(({ inputs }) => (inputs[key] = value));
  }

  protected turnRetriesOff(): void {
    // Retries are a field of the step itself, not one of its inputs, so `setValue` can't write
    // them.
    this.changed.emit((step) => (step.retryCount = 0));
  }
}
