/*
 * Shows the settings of the step given as `step` and writes changes through `WorkflowEditing`, by
 * id, rather than into the input. The computed values tell the template what to offer: variables,
 * warnings, dependencies and issues. Those that look at other steps read `surroundings`, a view of
 * the workflow that holds still while this step is typed into. When a field is committed, its
 * `change` event bubbles to the host and the result names are settled. Pointer presses and double
 * clicks stop at the host, so they do not bubble on to the elements around it.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';
import { runsByDependencies } from '#shared/workflow/structure-rules';

import { IconComponent } from '../../../kit/icon/icon';
import { DOMAIN_STORES } from '../../../services/domain-stores';
import { SettingsStore } from '../../../services/settings-store';
import { WorkflowAgents } from '../agents/workflow-agents';
import { CanvasView } from '../canvas/canvas-view';
import { stepImpactWarnings } from '../editing/step-lifecycle';
import { type Change, WorkflowEditing } from '../editing/workflow-editing';
import { AI_AGENT_STEP_TYPES } from '../step-catalog/step-catalog';
import { HttpEditorComponent } from '../step-editors/http/http-editor';
import { DataMappingEditorComponent } from '../step-editors/mapping/data-mapping-editor';
import { RepoCloneEditorComponent } from '../step-editors/repository/repo-clone-editor';
import { SwarmTeamEditorComponent } from '../step-editors/team/swarm-team-editor';
import { variablesForStep } from '../variables/step-variables';
import { ConnectInvitationComponent } from './connect-invitation';
import { DataContractComponent } from './data-contract';
import { DatabaseColumnsComponent } from './database-columns';
import { StepFieldsComponent } from './fields/step-fields';
import { LaneRulesComponent } from './lanes/lane-rules';
import { OpenParts } from './open-parts';
import { OutputKeyFieldComponent } from './output-key-field';
import { AgentFieldsComponent } from './run/agent-fields';
import { downstreamOf, isSameAround, otherSteps } from './run/dependencies';
import { DependencyFieldComponent } from './run/dependency-field';
import { RunSettingsComponent } from './run/run-settings';
import { StepBasicsComponent } from './step-basics';
import { settleResults } from './step-edits';
import { isIndexed, stepIssues } from './step-issues';
import { isConfigless } from './step-kinds';
import { TemplateTabsEditorComponent } from './templates/template-tabs-editor';

/** Everything that can be set about one step, inside its card. */
@Component({
  selector: 'qx-step-inspector',
  imports: [
    AgentFieldsComponent,
    ConnectInvitationComponent,
    DataContractComponent,
    DataMappingEditorComponent,
    DatabaseColumnsComponent,
    DependencyFieldComponent,
    HttpEditorComponent,
    IconComponent,
    LaneRulesComponent,
    OutputKeyFieldComponent,
    RepoCloneEditorComponent,
    RunSettingsComponent,
    StepBasicsComponent,
    StepFieldsComponent,
    SwarmTeamEditorComponent,
    TemplateTabsEditorComponent,
  ],
  host: {
    '(pointerdown)': '$event.stopPropagation()',
    '(dblclick)': '$event.stopPropagation()',
    '(change)': 'onFieldDone()',
  },
  templateUrl: './step-inspector.html',
  styleUrl: './step-inspector.css',
})
export class StepInspectorComponent {
  private readonly editing = inject(WorkflowEditing);
  private readonly view = inject(CanvasView);
  private readonly open = inject(OpenParts);
  private readonly settings = inject(SettingsStore).settings;
  private readonly knowledge = inject(DOMAIN_STORES).knowledge;

  readonly step = input.required<WorkflowStep>();

  protected readonly agents = inject(WorkflowAgents).swarmConfiguredAgents;
  private readonly id = computed(() => this.step().id);
  /** Stays the same while the user types into the step: what depends on the others is known. */
  protected readonly surroundings = computed(() => this.editing.workflow(), {
    // When this answers true, the computed keeps its earlier workflow object and what reads it is
    // not recomputed on its account. That workflow may thus hold an outdated copy of this step, so
    // code that needs the present values has to read `step()`.
    equal: (one, other) => isSameAround(one, other, this.id()),
  });
  private readonly type = computed(() => this.step().type);

  /**
   * Swarm steps are excluded by name, so this is false for them even if the set of agent step
   * types contains them.
   */
  protected readonly hasAgent = computed(
    () => AI_AGENT_STEP_TYPES.has(this.type()) && this.type() !== 'SWARM_ORCHESTRATION',
  );
  protected readonly isConfigless = computed(() => isConfigless(this.type()));

  protected readonly variables = computed(() => {
    const workflow = this.surroundings();
    return workflow ? variablesForStep(workflow, this.id()) : [];
  });
  /**
   * Pairs the possibly older workflow with the current step, so an edit of the step itself still
   * brings new warnings.
   */
  protected readonly warnings = computed(() => {
    const workflow = this.surroundings();
    return workflow ? stepImpactWarnings(workflow, this.step()) : [];
  });
  /** They are there where they matter, and for who looks for them. */
  protected readonly showsDependencies = computed(() => {
    const workflow = this.surroundings();
    const step = this.step();
    // A step that is alone has nothing to depend on, so this answers false whatever the conditions
    // below would say.
    if (!workflow || otherSteps(workflow, step).length === 0) return false;
    // One reason is enough: a step without `dependsOn` still shows them when another step lies
    // downstream of it, or when its id is among the advanced ones.
    return (
      runsByDependencies(workflow) ||
      Boolean(step.dependsOn?.length) ||
      downstreamOf(workflow, step).length > 0 ||
      this.open.advancedStepIds().includes(step.id)
    );
  });
  protected readonly issues = computed(() => {
    // A document counts only with the status 'indexed' and an active index version. A selected id
    // outside this set becomes an issue.
    const documents = this.knowledge.documents().filter(isIndexed);
    const documentIds = new Set(documents.map(({ id }) => id));
    // While the settings are null, the check of notification destinations is left out.
    return stepIssues(this.step(), { settings: this.settings(), documentIds });
  });

  protected edit(change: Change<WorkflowStep>): void {
    this.editing.editStep(this.id(), change);
  }

  protected toggleEnabled(): void {
    this.edit((step) => (step.enabled = !step.enabled));
  }

  /** While the user still types, a name may be that of another result for a moment. */
  protected onFieldDone(): void {
    settleResults(this.editing, this.id());
  }

  protected close(): void {
    // The view holds a single expanded id, so null closes whichever card is open.
    this.view.expandedId.set(null);
  }
}
