/*
 * Lets the user add, remove and fill in the templates that a step renders. What is shown is
 * computed from the `step` input and the loaded templates; the methods change the workflow only
 * through `WorkflowEditing`, and the helpers they call write into its draft. After adding or
 * removing a tab, a second call tells `OpenParts` which one to show, because the open tab is not
 * part of the workflow.
 */
import { Component, computed, inject, input } from '@angular/core';

import {
  MAX_RENDER_TEMPLATES,
  type RenderTemplateItem,
  renderTemplateOutputKeys,
} from '#shared/steps/document/template-render-config';
import type { WorkflowStep } from '#shared/workflow/definition';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import { TabDirective, TabsDirective } from '../../../../kit/tabs/tabs';
import { ensureUniqueOutputContracts } from '../../editing/result-keys';
import { WorkflowEditing, findStep } from '../../editing/workflow-editing';
import { KeptTextDirective } from '../../step-editors/kept-text';
import type { VariableGroup } from '../../variables/variable-group';
import { OpenParts } from '../open-parts';
import { StepResources } from '../step-resources';
import { VariableFieldComponent } from '../variable-field';
import {
  type TemplateField,
  addTemplateTab,
  outputPathExample,
  removeTemplateTab,
  setTemplateField,
  templateFormatOptions,
  templateRenderItems,
} from './template-tabs';

/** Edits the templates that a step renders, one tab for each. */
@Component({
  selector: 'qx-template-tabs',
  imports: [
    IconButtonComponent,
    IconComponent,
    KeptTextDirective,
    SelectComponent,
    TabDirective,
    TabsDirective,
    VariableFieldComponent,
  ],
  templateUrl: './template-tabs-editor.html',
  styleUrl: './template-tabs-editor.css',
})
export class TemplateTabsEditorComponent {
  private readonly editing = inject(WorkflowEditing);
  private readonly open = inject(OpenParts);
  private readonly resources = inject(StepResources);

  readonly step = input.required<WorkflowStep>();
  readonly varsAll = input<readonly VariableGroup[]>([]);

  protected readonly most = MAX_RENDER_TEMPLATES;
  protected readonly formats = templateFormatOptions;
  protected readonly pathExample = outputPathExample;

  protected readonly items = computed(() => templateRenderItems(this.step()));
  /**
   * Read by position in `tabLabel`, so the keys have to keep the order of `items`.
   */
  private readonly keys = computed(() => renderTemplateOutputKeys(this.step().inputs));
  /** The chosen tab, or the first one. */
  protected readonly active = computed(() => {
    const chosen = this.open.activeTemplateTabs().get(this.step().id);
    // An unknown or missing id leads to the first tab, so a step that was never opened needs no
    // entry in `OpenParts`.
    return this.items().find(({ id }) => id === chosen) ?? this.items()[0];
  });
  /**
   * The empty value stands for a template written in the step itself, matching the empty
   * `templateId` that a new tab starts with.
   */
  protected readonly sources = computed((): readonly SelectOption<string>[] => [
    { value: '', label: 'Inline template (below)' },
    ...this.resources
      .templates()
      .map(({ id, name, template }) => ({ value: id, label: `${name} · ${template.format}` })),
  ]);

  protected readonly templateName = (templateId: string): string | undefined =>
    this.resources.templates().find(({ id }) => id === templateId)?.name;

  /** The name of what the tab gives. */
  protected tabLabel({ templateId }: RenderTemplateItem, index: number): string {
    return this.templateName(templateId) ?? this.keys()[index] ?? `Template ${index + 1}`;
  }

  protected elementId(part: 'tab' | 'panel', { id }: RenderTemplateItem): string {
    // The part keeps tab and panel apart, and the step id does so for equal tab ids in different
    // steps: tab 'template-2' of step 's1' has the panel 'template-panel-s1-template-2'.
    return `template-${part}-${this.step().id}-${id}`;
  }

  protected show(tabId: string): void {
    this.open.showTemplateTab(this.step().id, tabId);
  }

  protected add(): void {
    let added: string | undefined;
    this.editing.edit((workflow) => {
      added = addTemplateTab(workflow, this.step().id);
    });
    // No id comes back when the tab limit is reached or the step is gone, and the open tab then
    // stays as it was.
    if (added) this.show(added);
  }

  /** What then stands in its place opens. */
  protected remove(tabId: string): void {
    const { id } = this.step();
    const index = this.items().findIndex((item) => item.id === tabId);
    const others = this.items().filter((item) => item.id !== tabId);
    this.editing.edit((workflow) => {
      // The step is looked up again in the draft, because a change to the `step` input would
      // bypass the edit.
      const step = findStep(workflow.steps, id);
      if (step) removeTemplateTab(step, tabId);
      // Runs over the whole workflow within the same edit, so the removal and any renamed results
      // form one change.
      ensureUniqueOutputContracts(workflow);
    });
    // The tab that moved into the freed position comes first, else the last one. For the only tab
    // `others` is empty: `removeTemplateTab` keeps that tab, and nothing else is shown.
    const next = others[index] ?? others.at(-1);
    if (next) this.show(next.id);
  }

  protected set(tabId: string, field: TemplateField, value: string | null): void {
    const templates = this.resources.templates();
    // Choosing a template whose format is 'html' sets `templateId` and `format` together. An id
    // that matches no template leaves the format alone.
    this.editing.editStep(this.step().id, (step) =>
      setTemplateField(step, tabId, field, value ?? '', templates),
    );
  }
}
