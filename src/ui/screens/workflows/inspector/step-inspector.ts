import { Component, computed, effect, inject, input } from '@angular/core';

import type { StepType } from '#shared/step-types';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';
import { stringInput } from '#shared/workflow/step-inputs';
import { stepResultKeys } from '#shared/workflow/step-result-keys';
import { runsByDependencies } from '#shared/workflow/structure-rules';

import { IconComponent } from '../../../kit/icon/icon';
import { SelectComponent } from '../../../kit/select/select';
import type { SelectOption } from '../../../kit/select/select-option';
import { DOMAIN_STORES } from '../../../services/domain-stores';
import { SettingsStore } from '../../../services/settings-store';
import { WorkflowAgents } from '../agents/workflow-agents';
import { CanvasView } from '../canvas/canvas-view';
import { applyPreset, setStepType, stepImpactWarnings } from '../editing/step-lifecycle';
import { type Change, WorkflowEditing } from '../editing/workflow-editing';
import { ADDABLE_STEP_TYPES, AI_AGENT_STEP_TYPES, stepMeta } from '../step-catalog/step-catalog';
import { HttpEditorComponent } from '../step-editors/http/http-editor';
import { DataMappingEditorComponent } from '../step-editors/mapping/data-mapping-editor';
import { RepoCloneEditorComponent } from '../step-editors/repository/repo-clone-editor';
import { KeptTextDirective } from '../step-editors/kept-text';
import { SwarmTeamEditorComponent } from '../step-editors/team/swarm-team-editor';
import { variablesForStep } from '../variables/step-variables';
import { ConnectInvitationComponent } from './connect-invitation';
import { DataContractComponent } from './data-contract';
import { selectedDatabaseTable } from './fields/field-options';
import { StepFieldsComponent } from './fields/step-fields';
import { LaneRulesComponent } from './lanes/lane-rules';
import { OpenParts } from './open-parts';
import { AgentFieldsComponent } from './run/agent-fields';
import { downstreamOf, isSameAround, otherSteps } from './run/dependencies';
import { DependencyFieldComponent } from './run/dependency-field';
import { RunSettingsComponent } from './run/run-settings';
import { settleResults } from './step-edits';
import { isIndexed, stepIssues } from './step-issues';
import { isConfigless, isDatabaseType, outputKeyPlace } from './step-kinds';
import { StepResources } from './step-resources';
import { TemplateTabsEditorComponent } from './templates/template-tabs-editor';

/** Everything that can be set about one step, inside its card. */
@Component({
  selector: 'qx-step-inspector',
  imports: [
    AgentFieldsComponent,
    ConnectInvitationComponent,
    DataContractComponent,
    DataMappingEditorComponent,
    DependencyFieldComponent,
    HttpEditorComponent,
    IconComponent,
    KeptTextDirective,
    LaneRulesComponent,
    RepoCloneEditorComponent,
    RunSettingsComponent,
    SelectComponent,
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
  private readonly resources = inject(StepResources);
  private readonly settings = inject(SettingsStore).settings;
  private readonly knowledge = inject(DOMAIN_STORES).knowledge;

  readonly step = input.required<WorkflowStep>();

  protected readonly agents = inject(WorkflowAgents).swarmConfiguredAgents;
  private readonly id = computed(() => this.step().id);
  /** Stays the same while the user types into the step: what depends on the others is known. */
  protected readonly surroundings = computed(() => this.editing.workflow(), {
    equal: (one, other) => isSameAround(one, other, this.id()),
  });
  private readonly type = computed(() => this.step().type);

  protected readonly types = computed((): readonly SelectOption<StepType>[] => {
    const own = stepMeta(this.type());
    const offered = own.supersededBy ? [own, ...ADDABLE_STEP_TYPES] : ADDABLE_STEP_TYPES;
    return offered.map(({ type, label }) => ({ value: type, label }));
  });
  protected readonly presets = computed((): readonly SelectOption<string>[] =>
    (stepMeta(this.type()).presets ?? []).map(({ id, label }) => ({ value: id, label })),
  );
  protected readonly presetId = computed(() => plainText(this.step().metadata['presetId']));
  protected readonly isTeam = computed(() => this.type() === 'SWARM_ORCHESTRATION');
  protected readonly hasAgent = computed(
    () => AI_AGENT_STEP_TYPES.has(this.type()) && !this.isTeam(),
  );
  protected readonly isConfigless = computed(() => isConfigless(this.type()));

  protected readonly variables = computed(() => {
    const workflow = this.surroundings();
    return workflow ? variablesForStep(workflow, this.id()) : [];
  });
  protected readonly warnings = computed(() => {
    const workflow = this.surroundings();
    return workflow ? stepImpactWarnings(workflow, this.step()) : [];
  });
  /** They are there where they matter, and for who looks for them. */
  protected readonly showsDependencies = computed(() => {
    const workflow = this.surroundings();
    const step = this.step();
    if (!workflow || otherSteps(workflow, step).length === 0) return false;
    return (
      runsByDependencies(workflow) ||
      Boolean(step.dependsOn?.length) ||
      downstreamOf(workflow, step).length > 0 ||
      this.open.advancedStepIds().includes(step.id)
    );
  });
  protected readonly issues = computed(() => {
    const documents = this.knowledge.documents().filter(isIndexed);
    const documentIds = new Set(documents.map(({ id }) => id));
    return stepIssues(this.step(), { settings: this.settings(), documentIds });
  });

  /** What has to be connected before the step can do anything. */
  protected readonly missing = computed((): 'connector' | 'database' | undefined => {
    const { connectors, connections } = this.resources;
    if (isDatabaseType(this.type())) return connections()?.length === 0 ? 'database' : undefined;
    if (this.type() !== 'MCP_TOOL') return undefined;
    const usable = connectors()?.filter(
      ({ source, status }) =>
        source !== 'workspace' && (status === 'ready' || status === 'update-available'),
    );
    return usable?.length === 0 ? 'connector' : undefined;
  });
  protected readonly table = computed(() => selectedDatabaseTable(this.step(), this.resources));

  protected readonly outputPlace = computed(() => outputKeyPlace(this.type()));
  protected readonly outputKey = computed(() => stepResultKeys(this.step())[0] ?? '');

  constructor() {
    effect(() => {
      if (!isDatabaseType(this.type())) return;
      void this.resources.loadTables(stringInput(this.step(), 'connectionId'));
    });
  }

  protected edit(change: Change<WorkflowStep>): void {
    this.editing.editStep(this.id(), change);
  }

  /** A step is never without a name. */
  protected rename(text: string): void {
    const name = text.trim();
    if (name) this.edit((step) => (step.name = name));
  }

  protected setType(type: StepType | null): void {
    if (type) this.editing.edit((workflow) => setStepType(workflow, this.id(), type));
  }

  protected applyPreset(presetId: string | null): void {
    if (presetId) this.editing.edit((workflow) => applyPreset(workflow, this.id(), presetId));
  }

  protected setOutputKey(text: string): void {
    const place = this.outputPlace();
    if (place) this.edit((step) => (step[place.in][place.key] = text));
  }

  protected toggleEnabled(): void {
    this.edit((step) => (step.enabled = !step.enabled));
  }

  /** While the user still types, a name may be that of another result for a moment. */
  protected onFieldDone(): void {
    settleResults(this.editing, this.id());
  }

  protected close(): void {
    this.view.expandedId.set(null);
  }
}
