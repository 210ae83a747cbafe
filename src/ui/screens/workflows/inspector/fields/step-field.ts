/*
 * Presents a single step input and reports edits to it without touching the step. Two required
 * inputs, the step and the field descriptor, feed the computed signals, from which the template
 * takes its text, options, help and error. An edit goes the other way: a handler gathers what it
 * needs from the resources, wraps it in a function and emits that through changed. The new value
 * appears here once the parent has applied the function and passed the resulting step back in.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import { parseKnowledgeIds } from '#shared/steps/knowledge/rag-step-config';
import type { StepFieldDescriptor } from '#shared/steps/step-editor';
import type { WorkflowStep } from '#shared/workflow/definition';
import { stringInput } from '#shared/workflow/step-inputs';

import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { DOMAIN_STORES } from '../../../../services/domain-stores';
import type { Change } from '../../editing/workflow-editing';
import { KeptTextDirective } from '../../step-editors/kept-text';
import { LOOP_CONTEXT } from '../../variables/run-variables';
import type { VariableGroup } from '../../variables/variable-group';
import { NotificationChoiceComponent } from '../notification/notification-choice';
import { inputText, setInput, setSubWorkflowTarget, toggleKnowledgeId } from '../step-edits';
import { isIndexed } from '../step-issues';
import { connectorIdOf, isDatabaseType } from '../step-kinds';
import { StepResources } from '../step-resources';
import { exampleArguments, toolInputsHelp } from '../tool-schema';
import { VariableFieldComponent } from '../variable-field';
import { chosenTool, fieldOptions } from './field-options';

/** One input of a step, with the control for its kind. */
@Component({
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
export class StepFieldComponent {
  private readonly resources = inject(StepResources);
  private readonly knowledge = inject(DOMAIN_STORES).knowledge;

  /**
   * Required inputs cannot be read until the parent has bound them. The computed signals below may
   * refer to them in initializers because they run lazily.
   */
  readonly step = input.required<WorkflowStep>();
  readonly field = input.required<StepFieldDescriptor>();
  readonly varsAll = input<readonly VariableGroup[]>([]);
  /**
   * Carries a function that edits a step, not an edited step, so the listener can apply it to its
   * own draft.
   */
  readonly changed = output<Change<WorkflowStep>>();

  /**
   * Joins step and field, so that the same field of two steps gets different ids: key table of
   * step s1 gives s1-table.
   */
  protected readonly id = computed(() => `${this.step().id}-${this.field().key}`);
  protected readonly text = computed(() => inputText(this.step(), this.field().key));
  /**
   * For connectorId the selection is derived from the step as a whole, since connectorIdOf takes
   * the step and not the text of this input.
   */
  protected readonly chosen = computed(() =>
    this.field().key === 'connectorId' ? connectorIdOf(this.step()) : this.text(),
  );
  protected readonly placeholder = computed(() => this.field().placeholder ?? '');
  /**
   * Judges by the placeholder, not by what the user typed. Text that starts with [ or { after
   * optional spaces is code, but a double brace is a variable: [1, 2] gives true, {{result}} gives
   * false.
   */
  protected readonly isCode = computed(() => /^\s*(\[|\{(?!\{))/.test(this.placeholder()));
  protected readonly help = computed(() => {
    const { key, help = '' } = this.field();
    if (this.step().type !== 'MCP_TOOL' || key !== 'arguments') return help;
    return toolInputsHelp(chosenTool(this.step(), this.resources)) + help;
  });
  protected readonly options = computed(() =>
    fieldOptions(this.field(), this.step(), this.resources),
  );
  /** Why there are no tables to choose from. */
  protected readonly error = computed(() => {
    const isTable = isDatabaseType(this.step().type) && this.field().key === 'table';
    // A step without a connection still passes through here, and an absent error turns into an
    // empty string. The result counts only for the table field of a database step.
    const { error = '' } = this.resources.databaseOf(stringInput(this.step(), 'connectionId'));
    return isTable ? error : '';
  });
  protected readonly groups = computed(() => {
    const isRound = this.step().type === 'FOREACH' && this.field().key === 'template';
    const groups = this.varsAll();
    // LOOP_CONTEXT is added just for the template of a FOREACH step, and only if the parent has
    // not already supplied that same object. Spreading leaves the parent's array unchanged.
    return isRound && !groups.includes(LOOP_CONTEXT) ? [...groups, LOOP_CONTEXT] : groups;
  });

  protected readonly documents = computed(() => this.knowledge.documents().filter(isIndexed));
  protected readonly documentIds = computed(() =>
    parseKnowledgeIds(this.step().inputs[this.field().key]),
  );
  protected readonly templates = computed((): readonly SelectOption<string>[] =>
    this.resources.templates().map(({ id, name }) => ({ value: id, label: name })),
  );
  protected readonly workflows = computed((): readonly SelectOption<string>[] =>
    this.resources.workflows().map(({ id, name, version }) => ({
      value: id,
      label: name,
      hint: version,
      hintTone: 'muted',
    })),
  );

  protected set(value: string | null): void {
    const { key } = this.field();
    // Looks up the tool by the value being set, because step() does not have it yet. Fields other
    // than toolName leave tool undefined.
    const tool =
      key === 'toolName' ? chosenTool(this.step(), this.resources, value ?? '') : undefined;
    // No tool found means no facts, and setInput then gets undefined. Any permission other than
    // 'read' counts as writing, including one that is not set.
    const facts = tool && {
      example: exampleArguments(tool),
      writes: tool.permission !== 'read',
    };
    // A cleared control delivers null, which is stored as an empty string. The key was read before
    // the emit, so the function keeps it even if the field input changes afterwards.
    this.changed.emit((step) => setInput(step, key, value ?? '', facts));
  }

  protected toggleDocument(id: string): void {
    this.changed.emit((step) => toggleKnowledgeId(step, this.field().key, id));
  }

  protected setWorkflow(id: string | null): void {
    // The whole workflow record is needed, not just its id, because setSubWorkflowTarget takes the
    // record. Null or an unknown id leaves the step as it is.
    const workflow = this.resources.workflows().find((each) => each.id === id);
    if (workflow) this.changed.emit((step) => setSubWorkflowTarget(step, workflow));
  }
}
