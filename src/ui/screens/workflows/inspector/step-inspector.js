/**
 * Gathers all that can be set about one step and keeps it in line with the workflow around it. The
 * `step` input, the open workflow and the stores feed computed values, which tell the template
 * which editors, warnings and invitations to show. Edits return through WorkflowEditing, either to
 * this step alone or to the whole workflow when others may be affected. Result names are the
 * exception in timing: they are written as typed and made unique only once a field reports that it
 * is done.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, effect, inject, input } from '@angular/core';
import { plainText } from '#shared/workflow/json-value';
import { stringInput } from '#shared/workflow/step-inputs';
import { stepResultKeys } from '#shared/workflow/step-result-keys';
import { runsByDependencies } from '#shared/workflow/structure-rules';
import { IconComponent } from '../../../kit/icon/icon';
import { SelectComponent } from '../../../kit/select/select';
import { DOMAIN_STORES } from '../../../services/domain-stores';
import { SettingsStore } from '../../../services/settings-store';
import { WorkflowAgents } from '../agents/workflow-agents';
import { CanvasView } from '../canvas/canvas-view';
import { applyPreset, setStepType, stepImpactWarnings } from '../editing/step-lifecycle';
import { WorkflowEditing } from '../editing/workflow-editing';
import { ADDABLE_STEP_TYPES, AI_AGENT_STEP_TYPES, stepMeta } from '../step-catalog/step-catalog';
import { HttpEditorComponent } from '../step-editors/http/http-editor';
import { DataMappingEditorComponent } from '../step-editors/mapping/data-mapping-editor';
import { RepoCloneEditorComponent } from '../step-editors/repository/repo-clone-editor';
import { KeptTextDirective } from '../step-editors/team/kept-text';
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
import { stepIssues } from './step-issues';
import { isConfigless, isDatabaseType, outputKeyPlace } from './step-kinds';
import { StepResources } from './step-resources';
import { TemplateTabsEditorComponent } from './templates/template-tabs-editor';
/** Everything that can be set about one step, inside its card. */
let StepInspectorComponent = class StepInspectorComponent {
    editing = inject(WorkflowEditing);
    view = inject(CanvasView);
    open = inject(OpenParts);
    resources = inject(StepResources);
    settings = inject(SettingsStore).settings;
    knowledge = inject(DOMAIN_STORES).knowledge;
    step = input.required();
    agents = inject(WorkflowAgents).swarmConfiguredAgents;
    id = computed(() => this.step().id);
    /** Stays the same while the user types into the step: what depends on the others is known. */
    surroundings = computed(() => this.editing.workflow(), {
        // As long as this says that nothing around the step changed, the signal keeps its earlier
        // workflow, and the variables and warnings need no new run. That workflow can therefore
        // hold an outdated copy of this very step, so read the step itself from `step()`.
        equal: (one, other) => isSameAround(one, other, this.id()),
    });
    type = computed(() => this.step().type);
    types = computed(() => {
        const own = stepMeta(this.type());
        // Keeps a superseded type in the list for the step that has it; otherwise the select would
        // have no option for its current value.
        const offered = own.supersededBy ? [own, ...ADDABLE_STEP_TYPES] : ADDABLE_STEP_TYPES;
        return offered.map(({ type, label }) => ({ value: type, label }));
    });
    presets = computed(() => (stepMeta(this.type()).presets ?? []).map(({ id, label }) => ({ value: id, label })));
    presetId = computed(() => plainText(this.step().metadata['presetId']));
    isTeam = computed(() => this.type() === 'SWARM_ORCHESTRATION');
    /**
     * Teams are left out even if the set names them, as their agents are set in the team editor.
     */
    hasAgent = computed(() => AI_AGENT_STEP_TYPES.has(this.type()) && !this.isTeam());
    isConfigless = computed(() => isConfigless(this.type()));
    variables = computed(() => {
        const workflow = this.surroundings();
        return workflow ? variablesForStep(workflow, this.id()) : [];
    });
    warnings = computed(() => {
        const workflow = this.surroundings();
        return workflow ? stepImpactWarnings(workflow, this.step()) : [];
    });
    /** They are there where they matter, and for who looks for them. */
    showsDependencies = computed(() => {
        const workflow = this.surroundings();
        const step = this.step();
        // With no other step there is nothing to wait for, so the field stays away even when the
        // advanced part is open.
        if (!workflow || otherSteps(workflow, step).length === 0)
            return false;
        // One reason is enough. A step with an empty dependsOn still shows the field if another
        // step waits for it, or if its advanced settings are unfolded.
        return (runsByDependencies(workflow) ||
            Boolean(step.dependsOn?.length) ||
            downstreamOf(workflow, step).length > 0 ||
            this.open.advancedStepIds().includes(step.id));
    });
    issues = computed(() => {
        const documents = this.knowledge.documents();
        // A document counts only once it is indexed, so one that is still being worked on is not
        // among the ids that stepIssues gets.
        const indexed = documents.filter(({ index }) => index.status === 'indexed');
        const documentIds = new Set(indexed.map(({ id }) => id));
        return stepIssues(this.step(), { settings: this.settings(), documentIds });
    });
    /** What has to be connected before the step can do anything. */
    missing = computed(() => {
        const { connectors, connections } = this.resources;
        // While the connections are not loaded the length is undefined, which is not 0, so no
        // invitation flashes up. Only a loaded and empty list means that a database is missing.
        if (isDatabaseType(this.type()))
            return connections()?.length === 0 ? 'database' : undefined;
        if (this.type() !== 'MCP_TOOL')
            return undefined;
        // A connector counts if it does not come from the workspace and is ready or merely has an
        // update waiting. If the one connector there is has the source 'workspace', the list is
        // empty and the result is 'connector'.
        const usable = connectors()?.filter(({ source, status }) => source !== 'workspace' && (status === 'ready' || status === 'update-available'));
        return usable?.length === 0 ? 'connector' : undefined;
    });
    table = computed(() => selectedDatabaseTable(this.step(), this.resources));
    outputPlace = computed(() => outputKeyPlace(this.type()));
    /**
     * For a step with several results this is the first one; a step without any gives an empty
     * text.
     */
    outputKey = computed(() => stepResultKeys(this.step())[0] ?? '');
    constructor() {
        // For other types only the type is tracked, and edits do not run this again. For a
        // database step `step()` is read as well, so any change to the step asks for the tables of
        // its connection again, not just a change of connection.
        effect(() => {
            if (!isDatabaseType(this.type()))
                return;
            void this.resources.loadTables(stringInput(this.step(), 'connectionId'));
        });
    }
    edit(change) {
        this.editing.editStep(this.id(), change);
    }
    /** A step is never without a name. */
    rename(text) {
        const name = text.trim();
        if (name)
            this.edit((step) => (step.name = name));
    }
    setType(type) {
        if (type)
            this.editing.edit((workflow) => setStepType(workflow, this.id(), type));
    }
    applyPreset(presetId) {
        if (presetId)
            this.editing.edit((workflow) => applyPreset(workflow, this.id(), presetId));
    }
    setOutputKey(text) {
        // Where the name is kept depends on the type: `in` names the part of the step and `key`
        // the property in it. Types without such a place ignore the text.
        const place = this.outputPlace();
        // Written as typed, neither trimmed nor compared with other names; that waits for
        // onFieldDone.
        if (place)
            this.edit((step) => (step[place.in][place.key] = text));
    }
    toggleEnabled() {
        this.edit((step) => (step.enabled = !step.enabled));
    }
    /** While the user still types, a name may be that of another result for a moment. */
    onFieldDone() {
        // Runs on the change event, which bubbles up from any native field inside, so it also
        // follows edits that have nothing to do with names. That does no harm: settleResults makes
        // no edit when the names are already unique.
        settleResults(this.editing, this.id());
    }
    close() {
        // The open card is known to CanvasView alone, so closing means clearing its id there.
        this.view.expandedId.set(null);
    }
};
// The host listeners stop pointerdown and dblclick here, so that working in a field is not taken
// for a gesture by the elements around the inspector. The change event is listened to but travels
// on.
StepInspectorComponent = __decorate([
    Component({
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
], StepInspectorComponent);
export { StepInspectorComponent };
