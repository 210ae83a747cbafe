/**
 * Shows one input of a workflow step and turns the user's edits into change functions. The step
 * and its field come in as signal inputs, and the computed signals derive the text, help, choices
 * and error from them, so they follow when either input changes. Tools, databases, templates,
 * workflows and documents come from the injected resources and the knowledge store. Nothing here
 * writes to the step: the three handlers emit a function through changed, and the listener decides
 * which step object it is applied to.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    // The class is decorated with two arguments, so c is 2 and r starts as the class itself. The
    // descriptor branches serve calls for members, which pass three or four arguments.
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, inject, input, output } from '@angular/core';
import { parseKnowledgeIds } from '#shared/steps/knowledge/rag-step-config';
import { stringInput } from '#shared/workflow/step-inputs';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { SelectComponent } from '../../../../kit/select/select';
import { DOMAIN_STORES } from '../../../../services/domain-stores';
import { KeptTextDirective } from '../../step-editors/team/kept-text';
import { LOOP_CONTEXT } from '../../variables/run-variables';
import { NotificationChoiceComponent } from '../notification/notification-choice';
import { inputText, setInput, setSubWorkflowTarget, toggleKnowledgeId } from '../step-edits';
import { connectorIdOf, isDatabaseType } from '../step-kinds';
import { StepResources } from '../step-resources';
import { exampleArguments, toolInputsHelp } from '../tool-schema';
import { VariableFieldComponent } from '../variable-field';
import { chosenTool, fieldOptions } from './field-options';
/** One input of a step, with the control for its kind. */
let StepFieldComponent = class StepFieldComponent {
    resources = inject(StepResources);
    knowledge = inject(DOMAIN_STORES).knowledge;
    step = input.required();
    field = input.required();
    varsAll = input([]);
    changed = output();
    id = computed(() => `${this.step().id}-${this.field().key}`);
    text = computed(() => inputText(this.step(), this.field().key));
    /**
     * A connector is worked out from the whole step by connectorIdOf; any other field simply shows
     * its own text.
     */
    chosen = computed(() => this.field().key === 'connectorId' ? connectorIdOf(this.step()) : this.text());
    placeholder = computed(() => this.field().placeholder ?? '');
    /**
     * A placeholder that opens with [ or a single { marks the field as code. The lookahead keeps
     * variables out: {"a": 1} counts as code, {{name}} does not.
     */
    isCode = computed(() => /^\s*(\[|\{(?!\{))/.test(this.placeholder()));
    help = computed(() => {
        const { key, help = '' } = this.field();
        if (this.step().type !== 'MCP_TOOL' || key !== 'arguments')
            return help;
        // The help about the chosen tool's inputs goes in front of the field's own help, and only
        // for the arguments of an MCP step.
        return toolInputsHelp(chosenTool(this.step(), this.resources)) + help;
    });
    options = computed(() => fieldOptions(this.field(), this.step(), this.resources));
    /** Why there are no tables to choose from. */
    error = computed(() => {
        const isTable = isDatabaseType(this.step().type) && this.field().key === 'table';
        // The lookup runs for whatever field is shown, so databaseOf must return an object even
        // when the step has no connection. The last line drops the error unless this is the table
        // of a database step.
        const { error = '' } = this.resources.databaseOf(stringInput(this.step(), 'connectionId'));
        return isTable ? error : '';
    });
    groups = computed(() => {
        const isRound = this.step().type === 'FOREACH' && this.field().key === 'template';
        const groups = this.varsAll();
        // Builds a new array, because varsAll belongs to the parent. The includes check compares
        // by reference and keeps the loop group from appearing twice.
        return isRound && !groups.includes(LOOP_CONTEXT) ? [...groups, LOOP_CONTEXT] : groups;
    });
    documents = computed(() => this.knowledge.documents().filter(isIndexed));
    documentIds = computed(() => parseKnowledgeIds(this.step().inputs[this.field().key]));
    templates = computed(() => this.resources.templates().map(({ id, name }) => ({ value: id, label: name })));
    workflows = computed(() => this.resources.workflows().map(({ id, name, version }) => ({
        value: id,
        label: name,
        hint: version,
        hintTone: 'muted',
    })));
    set(value) {
        const { key } = this.field();
        // The step still holds the former tool at this point, so the new name is passed to
        // chosenTool explicitly. Other fields send no example.
        const example = key === 'toolName'
            ? exampleArguments(chosenTool(this.step(), this.resources, value ?? ''))
            : undefined;
        this.changed.emit((step) => setInput(step, key, value ?? '', example));
    }
    toggleDocument(id) {
        this.changed.emit((step) => toggleKnowledgeId(step, this.field().key, id));
    }
    setWorkflow(id) {
        const workflow = this.resources.workflows().find((each) => each.id === id);
        // Null or an id that is not in the list finds nothing, and then no change is emitted.
        if (workflow)
            this.changed.emit((step) => setSubWorkflowTarget(step, workflow));
    }
};
StepFieldComponent = __decorate([
    Component({
        selector: 'qx-step-field',
        imports: [
            FieldErrorComponent,
            KeptTextDirective,
            NotificationChoiceComponent,
            SelectComponent,
            VariableFieldComponent,
        ],
        templateUrl: './step-field.html',
        styleUrl: './step-field.css',
    })
], StepFieldComponent);
export { StepFieldComponent };
/**
 * Both conditions must hold: a document with status 'indexed' but a null activeIndexVersion is not
 * offered. The constant stands below the class, which works because the computed signal reads it
 * only when it is evaluated, after the module has loaded.
 */
const isIndexed = ({ index }) => index.status === 'indexed' && index.activeIndexVersion !== null;
