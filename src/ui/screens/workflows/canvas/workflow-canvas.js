var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, DestroyRef, ElementRef, afterNextRender, computed, effect, inject, input, model, output, signal, untracked, viewChild, } from '@angular/core';
import { IconComponent } from '../../../kit/icon/icon';
import { KeyboardScopeService } from '../../../kit/keyboard/keyboard-scope';
import { DOMAIN_STORES } from '../../../services/domain-stores';
import { ProviderStore } from '../../../services/provider-store';
import { SettingsStore } from '../../../services/settings-store';
import { WorkflowAgents } from '../agents/workflow-agents';
import { DryRuns } from '../dry-run/dry-runs';
import { ensureUniqueOutputContracts } from '../editing/result-keys';
import { WorkflowEditing } from '../editing/workflow-editing';
import { OpenParts } from '../inspector/open-parts';
import { StepResources } from '../inspector/step-resources';
import { WorkflowSettingsComponent } from '../inspector/workflow-settings';
import { CanvasControlsComponent } from './canvas-controls';
import { CanvasDotsDirective, CanvasGesturesDirective, CanvasLayerDirective, } from './canvas-gestures';
import { CANVAS_CHORDS, CanvasKeys } from './canvas-keys';
import { CanvasMapComponent } from './canvas-map';
import { CanvasView } from './canvas-view';
import { boxAround, boxOf, drawEdges, overlaps } from './edge-drawing';
import { CompleteCardComponent, TriggerCardComponent } from './end-cards';
import { COMPLETE, calculateLayout, layoutKey } from './layout';
import { StepActions } from './step-actions';
import { StepCardComponent } from './step-card';
import { StepDrag } from './step-drag';
/** A workflow this large is easier to find one's way in with a map. */
const MAP_FROM = 8;
/** In a narrower view it would cover the cards, and an open one all the more. */
const MAP_NEEDS = { closed: 1200, open: 1500 };
/** Draws a workflow as cards on a surface, and edits it there. It never saves. */
let WorkflowCanvasComponent = class WorkflowCanvasComponent {
    editing = inject(WorkflowEditing);
    view = inject(CanvasView);
    actions = inject(StepActions);
    drag = inject(StepDrag);
    keys = inject(CanvasKeys);
    element = inject(ElementRef).nativeElement;
    viewport = viewChild.required('viewport');
    workflow = model.required();
    /** What a step can call as its sub-workflow. */
    workflowOptions = input([]);
    /** Whether the fields of the workflow itself stand above the surface. */
    showMeta = input(true);
    /** Steps in which the host's check found something wrong. */
    invalidStepNames = input([]);
    /** A step that the host wants opened and brought forward. */
    focusedStepId = input(null);
    /** After every edit, when `workflow` holds it. */
    changed = output();
    layoutView = computed(() => ({
        viewportWidth: this.view.viewportWidth(),
        expandedId: this.view.expandedId(),
        activeDryRunId: this.view.activeDryRunId(),
    }));
    key = computed(() => layoutKey(this.editing.workflow(), this.layoutView()));
    /** Made anew only when its key changes: not while the user types. */
    layout = computed(() => {
        this.key();
        return untracked(() => calculateLayout(this.editing.workflow(), this.layoutView()));
    });
    nodes = computed(() => new Map(this.layout().nodes.map((node) => [node.id, node])));
    allEdges = computed(() => drawEdges(this.layout()));
    /** In sight, or in use: what the user types in or drags must not go with a pan. */
    cards = computed(() => {
        const drawn = this.view.drawn();
        const kept = [
            this.view.expandedId(),
            this.view.activeDryRunId(),
            this.view.focusedId(),
            this.drag.dragStepId(),
        ];
        return this.layout().nodes.filter((node) => overlaps(boxOf(node), drawn) || kept.includes(node.id));
    });
    edges = computed(() => {
        const drawn = this.view.drawn();
        return this.allEdges().filter(({ box }) => overlaps(box, drawn));
    });
    isEmpty = computed(() => this.editing.places().size === 0);
    hasMap = computed(() => {
        const { viewportWidth, expandedId, activeDryRunId } = this.layoutView();
        const needed = MAP_NEEDS[(expandedId ?? activeDryRunId) ? 'open' : 'closed'];
        return this.layout().nodes.length >= MAP_FROM && viewportWidth >= needed;
    });
    boxAround = boxAround;
    invalid = computed(() => new Set(this.invalidStepNames()));
    /** What this canvas made of the workflow. Anything else in the model came from the host. */
    own;
    lastFocused = signal(null);
    constructor() {
        inject(DestroyRef).onDestroy(inject(KeyboardScopeService).claim(CANVAS_CHORDS));
        effect(() => this.noticeOther(this.workflow()));
        effect(() => {
            const opened = this.view.expandedId() ?? this.view.activeDryRunId();
            if (opened)
                this.afterLayout(opened, (node) => this.view.bringUp(boxOf(node)));
        });
        effect(() => this.bringForward(this.focusedStepId()));
        effect(() => {
            this.cards();
            if (this.element.contains(document.activeElement))
                this.keepFocus();
        });
        this.loadWhatStepsUse();
        afterNextRender(() => {
            if (this.editing.edit(ensureUniqueOutputContracts))
                this.editing.forgetHistory();
        });
    }
    /** Here and not earlier: the host hears of the new workflow first, and then of the change. */
    ngOnInit() {
        this.own = this.workflow();
        this.editing.connect(this.workflow);
        this.workflow.subscribe((workflow) => {
            this.own = workflow;
            this.changed.emit();
        });
    }
    onKeydown(event) {
        if (this.keys.press(event, () => this.resetView()))
            event.preventDefault();
    }
    resetView(glides = true) {
        const end = this.nodes().get(COMPLETE);
        if (end)
            this.view.reset(end.x + end.width, glides);
    }
    centerNode(id) {
        const node = id === undefined ? undefined : this.nodes().get(id);
        if (node)
            this.view.center(boxOf(node));
        else
            this.resetView();
    }
    isInvalid({ id }) {
        const step = this.editing.places().get(id)?.step;
        return step !== undefined && this.invalid().has(step.name);
    }
    insertLabel({ edge: { sourceId, branchLabel } }) {
        const name = this.editing.places().get(sourceId)?.step.name ?? 'the trigger';
        return `Insert a step after ${name}${branchLabel ? `, ${branchLabel}` : ''}`;
    }
    /** What cannot be loaded leaves its lists empty: the workflow can be edited without. */
    loadWhatStepsUse() {
        const resources = inject(StepResources);
        effect(() => resources.workflows.set(this.workflowOptions()));
        const settings = inject(SettingsStore);
        const providers = inject(ProviderStore);
        const loads = [
            settings.settings() ? undefined : settings.load(),
            providers.loaded() ? undefined : providers.load(),
            inject(DOMAIN_STORES).knowledge.load(),
            resources.load(),
        ];
        for (const load of loads)
            load?.catch(() => undefined);
    }
    /** What goes from the canvas must not take the keys with it. */
    keepFocus() {
        requestAnimationFrame(() => {
            if (document.activeElement !== document.body)
                return;
            this.viewport().nativeElement.focus({ preventScroll: true });
        });
    }
    /** After a save the host brings the same steps again, and what was done to them can be undone. */
    noticeOther(workflow) {
        const { own } = this;
        this.own = workflow;
        if (workflow.id !== own?.id || workflow.steps !== own.steps)
            this.editing.forgetHistory();
    }
    bringForward(id) {
        const isSame = id === untracked(this.lastFocused);
        this.lastFocused.set(id);
        if (!id || isSame)
            return;
        this.view.expandedId.set(id);
        this.afterLayout(id, (node) => this.view.center(boxOf(node)));
    }
    afterLayout(id, run) {
        requestAnimationFrame(() => {
            const node = this.nodes().get(id);
            if (node)
                run(node);
        });
    }
};
WorkflowCanvasComponent = __decorate([
    Component({
        selector: 'qx-workflow-canvas',
        imports: [
            CanvasControlsComponent,
            CanvasDotsDirective,
            CanvasGesturesDirective,
            CanvasLayerDirective,
            CanvasMapComponent,
            CompleteCardComponent,
            IconComponent,
            StepCardComponent,
            TriggerCardComponent,
            WorkflowSettingsComponent,
        ],
        providers: [
            CanvasKeys,
            CanvasView,
            DryRuns,
            OpenParts,
            StepActions,
            StepDrag,
            StepResources,
            WorkflowAgents,
            WorkflowEditing,
        ],
        templateUrl: './workflow-canvas.html',
        styleUrl: './workflow-canvas.css',
    })
], WorkflowCanvasComponent);
export { WorkflowCanvasComponent };
