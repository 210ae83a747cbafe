/**
 * Edits the list of templates in the inputs of a step, with one tab for each. Tabs and result keys
 * are derived from the `step` input, while changes are written into the drafts that
 * `WorkflowEditing` hands out. Which tab is open is kept in `OpenParts` under the id of the step,
 * outside the component. The helper at the top applies the `Component` decorator once the class is
 * defined.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    // The call below passes two arguments, so `c` is 2, `r` starts as the class and each decorator
    // is given the class alone.
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, inject, input } from '@angular/core';
import { MAX_RENDER_TEMPLATES, renderTemplateOutputKeys, } from '#shared/steps/document/template-render-config';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import { TabDirective, TabsDirective } from '../../../../kit/tabs/tabs';
import { ensureUniqueOutputContracts } from '../../editing/result-keys';
import { WorkflowEditing, findStep } from '../../editing/workflow-editing';
import { KeptTextDirective } from '../../step-editors/team/kept-text';
import { OpenParts } from '../open-parts';
import { StepResources } from '../step-resources';
import { VariableFieldComponent } from '../variable-field';
import { addTemplateTab, outputPathExample, removeTemplateTab, setTemplateField, templateFormatOptions, templateRenderItems, } from './template-tabs';
/** Edits the templates that a step renders, one tab for each. */
let TemplateTabsEditorComponent = class TemplateTabsEditorComponent {
    editing = inject(WorkflowEditing);
    open = inject(OpenParts);
    resources = inject(StepResources);
    step = input.required();
    varsAll = input([]);
    most = MAX_RENDER_TEMPLATES;
    formats = templateFormatOptions;
    pathExample = outputPathExample;
    items = computed(() => templateRenderItems(this.step()));
    keys = computed(() => renderTemplateOutputKeys(this.step().inputs));
    /** The chosen tab, or the first one. */
    active = computed(() => {
        // The remembered id may belong to a tab that has since been removed; the search then finds
        // nothing and the first tab is used.
        const chosen = this.open.activeTemplateTabs().get(this.step().id);
        return this.items().find(({ id }) => id === chosen) ?? this.items()[0];
    });
    sources = computed(() => [
        { value: '', label: 'Inline template (below)' },
        ...this.resources
            .templates()
            .map(({ id, name, template }) => ({ value: id, label: `${name} · ${template.format}` })),
    ]);
    templateName = (templateId) => this.resources.templates().find(({ id }) => id === templateId)?.name;
    /** The name of what the tab gives. */
    tabLabel({ templateId }, index) {
        // Tries the name of the chosen template, then the result key at the same position, then a
        // number: the first tab with neither is 'Template 1'.
        return this.templateName(templateId) ?? this.keys()[index] ?? `Template ${index + 1}`;
    }
    elementId(part, { id }) {
        return `template-${part}-${this.step().id}-${id}`;
    }
    show(tabId) {
        this.open.showTemplateTab(this.step().id, tabId);
    }
    add() {
        // The id leaves the callback through this variable and is read right after `edit`, so the
        // callback has to run before `edit` returns. It stays undefined when the step is missing
        // or has the most tabs allowed.
        let added;
        this.editing.edit((workflow) => {
            added = addTemplateTab(workflow, this.step().id);
        });
        if (added)
            this.show(added);
    }
    /** What then stands in its place opens. */
    remove(tabId) {
        const { id } = this.step();
        // Position and remaining tabs are taken before the edit, since `items` follows the step.
        // With tabs a, b, c, removing b (index 1) opens c, and removing c (index 2) falls back to
        // the last one left, b.
        const index = this.items().findIndex((item) => item.id === tabId);
        const others = this.items().filter((item) => item.id !== tabId);
        this.editing.edit((workflow) => {
            const step = findStep(workflow.steps, id);
            if (step)
                removeTemplateTab(step, tabId);
            ensureUniqueOutputContracts(workflow);
        });
        const next = others[index] ?? others.at(-1);
        if (next)
            this.show(next.id);
    }
    set(tabId, field, value) {
        const templates = this.resources.templates();
        // A cleared choice arrives as null and is stored as an empty string. The templates go
        // along because choosing one also takes over its format.
        this.editing.editStep(this.step().id, (step) => setTemplateField(step, tabId, field, value ?? '', templates));
    }
};
// A class decorator may return another class, so the result is assigned back before the export.
TemplateTabsEditorComponent = __decorate([
    Component({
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
], TemplateTabsEditorComponent);
export { TemplateTabsEditorComponent };
