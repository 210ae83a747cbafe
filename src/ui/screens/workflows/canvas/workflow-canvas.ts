/*
 * Ties together the parts of the workflow canvas. WorkflowEditing holds the workflow,
 * CanvasDrawing turns it into placed nodes, and CanvasView holds the pan and which step is open or
 * being tried. The effects set up in the constructor watch these and move the view when a step
 * opens or closes, the window changes or the host asks for a step. Moves that need a card's new
 * place wait for an animation frame and look the node up then. The record is connected in
 * ngOnInit, as a required input cannot be read in the constructor.
 */
import {
  Component,
  DestroyRef,
  ElementRef,
  type OnInit,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';

import type { WorkflowSummary } from '#shared/records/workflow';
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { KeyboardScopeService } from '../../../kit/keyboard/keyboard-scope';
import type { RecordEditing } from '../../../services/editing/record-editing';
import { WorkflowAgents } from '../agents/workflow-agents';
import { DryRuns } from '../dry-run/dry-runs';
import { WorkflowEditing } from '../editing/workflow-editing';
import { OpenParts } from '../inspector/open-parts';
import { StepResources } from '../inspector/step-resources';
import { WorkflowSettingsComponent } from '../inspector/workflow-settings';
import { CanvasControlsComponent } from './canvas-controls';
import { CanvasDrawing } from './canvas-drawing';
import {
  CanvasDotsDirective,
  CanvasGesturesDirective,
  CanvasLayerDirective,
} from './canvas-gestures';
import { CANVAS_CHORDS, CanvasKeys } from './canvas-keys';
import { CanvasLinesComponent } from './canvas-lines';
import { CanvasMapComponent } from './canvas-map';
import { CanvasView } from './canvas-view';
import { boxOf } from './edge-drawing';
import { CompleteCardComponent, TriggerCardComponent } from './end-cards';
import { InsertButtonComponent } from './insert-button';
import { COMPLETE, type LayoutNode, TRIGGER } from './layout';
import { StepActions } from './step-actions';
import { StepCardComponent } from './step-card';
import { StepDrag } from './step-drag';

/** Draws a workflow as cards on a surface, and edits it there. It never saves. */
@Component({
  selector: 'qx-workflow-canvas',
  imports: [
    CanvasControlsComponent,
    CanvasDotsDirective,
    CanvasGesturesDirective,
    CanvasLayerDirective,
    CanvasLinesComponent,
    CanvasMapComponent,
    CompleteCardComponent,
    InsertButtonComponent,
    StepCardComponent,
    TriggerCardComponent,
    WorkflowSettingsComponent,
  ],
  providers: [
    CanvasDrawing,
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
export class WorkflowCanvasComponent implements OnInit {
  private readonly editing = inject(WorkflowEditing);
  protected readonly view = inject(CanvasView);
  protected readonly drawing = inject(CanvasDrawing);
  private readonly keys = inject(CanvasKeys);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly viewport = viewChild.required<ElementRef<HTMLElement>>('viewport');

  readonly record = input.required<RecordEditing<WorkflowDefinition>>();
  /** What a step can call as its sub-workflow. */
  readonly workflowOptions = input<readonly WorkflowSummary[]>([]);
  /** Whether the fields of the workflow itself stand above the surface. */
  readonly showMeta = input(true);
  /** Steps in which the host's check found something wrong. */
  readonly invalidStepNames = input<readonly string[]>([]);
  /** A step that the host wants opened and brought forward. */
  readonly focusedStepId = input<string | null>(null);

  protected readonly placeOf = ({ x, y, width, height }: LayoutNode) =>
    `left: ${x}px; top: ${y}px; width: ${width}px; height: ${height}px`;
  /**
   * Holds names and not ids, so two steps with the same name are marked together.
   */
  private readonly invalid = computed(() => new Set(this.invalidStepNames()));
  /**
   * As a computed string it notifies only when the id itself differs, so an edit within the same
   * workflow does not set off what depends on it.
   */
  private readonly id = computed(() => this.editing.workflow()?.id);
  /** No workflow can run itself. */
  private readonly callable = computed(() =>
    this.workflowOptions().filter(({ id }) => id !== this.id()),
  );

  /**
   * The last id the host asked for, null included, so that bringForward can tell a new request
   * from a repeated one.
   */
  private readonly lastFocused = signal<string | null>(null);

  constructor() {
    // The claim returns its own release, which runs when the canvas is destroyed.
    inject(DestroyRef).onDestroy(inject(KeyboardScopeService).claim(CANVAS_CHORDS));
    // An import or a save keeps the id, and where the user is.
    effect(() => {
      // Read only to depend on it. What beginAnew reads stays untracked; otherwise a change of
      // layout would close the open step and reset the view.
      this.id();
      untracked(() => this.beginAnew());
    });
    // The step that was open at the previous run, kept because its id is already gone from the
    // view when it closes. Opening a and then b only brings up b; closing b goes back and reveals
    // b's card.
    let last: string | null = null;
    effect(() => {
      const opened = this.view.expandedId() ?? this.view.activeDryRunId();
      if (opened) this.afterLayout(opened, (node) => this.view.bringUp(boxOf(node)));
      else if (last) {
        this.afterLayout(last, (node) => {
          this.view.goBack();
          this.view.revealCard(boxOf(node));
        });
      }
      last = opened;
    });
    effect(() => {
      // Goes on only if the same step is both open and being tried. The expanded id is untracked,
      // so it is the start of a test that moves the view, not the opening of the inspector.
      const tried = this.view.activeDryRunId();
      // With the inspector above it, the test opens in the lower half of the card.
      if (!tried || tried !== untracked(this.view.expandedId)) return;
      this.afterLayout(tried, (node) => {
        const box = boxOf(node);
        // Reveals only the lower half: a card from 100 to 500 is passed on as 300 to 500.
        this.view.reveal({ ...box, top: (box.top + box.bottom) / 2 });
      });
    });
    // An open card is as wide as the window allows, and stays in sight when that changes. So does the beginning.
    effect(() => {
      // The width is the one thing tracked here; opening a step has its own effect above. With
      // nothing open, the view is reset without gliding, and only while it still stands as it
      // began.
      this.view.viewportWidth();
      const opened = untracked(() => this.view.expandedId() ?? this.view.activeDryRunId());
      if (opened) this.afterLayout(opened, (node) => this.view.bringUp(boxOf(node)));
      else if (untracked(() => this.view.isAsBegun())) untracked(() => this.resetView(false));
    });
    effect(() => {
      // Runs for each new layout and hands over the boxes of all nodes. What the view reads
      // meanwhile is untracked, so a pan alone does not bring it back here.
      const { nodes } = this.drawing.layout();
      untracked(() => this.view.findAgain(nodes.map(boxOf)));
    });
    effect(() => this.bringForward(this.focusedStepId()));
    effect(() => {
      // A change in the drawn cards may remove the one with the focus, so the check is made
      // whenever the set changes.
      this.drawing.cards();
      if (this.element.contains(document.activeElement)) this.keepFocus();
    });
    const resources = inject(StepResources);
    effect(() => resources.workflows.set(this.callable()));
    // Not awaited: the canvas is usable while the resources load.
    void resources.load();
  }

  ngOnInit(): void {
    this.editing.connect(this.record());
  }

  protected onKeydown(event: KeyboardEvent): void {
    // Only a key that the canvas used loses its browser default. The reset is passed in because it
    // needs the layout, which this class reads.
    if (this.keys.press(event, () => this.resetView())) event.preventDefault();
  }

  protected resetView(glides = true): void {
    // Gives the view a list of horizontal spans to start from, beginning with the whole workflow.
    // With steps, the next ones leave out the trigger, then keep only the trigger and the end,
    // then the end alone. Without steps, the second span runs from the trigger's left side to the
    // end's left side: with a trigger at 0 and an end at 600, from 0 to 600.
    const { nodes } = this.drawing.layout();
    // The sides of an empty list would be infinite.
    if (nodes.length === 0) return;
    const trigger = nodes.filter(({ id }) => id === TRIGGER);
    // Its column is that of the steps.
    const end = nodes.filter(({ id }) => id === COMPLETE);
    const parts =
      this.editing.places().size > 0
        ? [nodes, nodes.filter(({ id }) => id !== TRIGGER), [...trigger, ...end], end].map(sidesOf)
        : // Between the two stands the button for the first step.
          [sidesOf(nodes), { left: sidesOf(trigger).left, right: sidesOf(end).left }];
    this.view.reset(parts, glides);
  }

  /**
   * An absent id, or one that has no node in the layout, resets the view instead.
   */
  protected centerNode(id: string | undefined): void {
    const node = id === undefined ? undefined : this.drawing.nodeOf(id);
    if (node) this.view.center(boxOf(node));
    else this.resetView();
  }

  protected isInvalid({ id }: LayoutNode): boolean {
    // A node with no step of its own, such as the trigger, has no place here and so is not marked.
    const step = this.editing.places().get(id)?.step;
    return step !== undefined && this.invalid().has(step.name);
  }

  /** What goes from the canvas must not take the keys with it. */
  private keepFocus(): void {
    // By the next frame a removed element has lost the focus to the body. If the focus is anywhere
    // else, it still has an owner and is left there.
    requestAnimationFrame(() => {
      if (document.activeElement !== document.body) return;
      this.viewport().nativeElement.focus({ preventScroll: true });
    });
  }

  private beginAnew(): void {
    this.view.expandedId.set(null);
    this.view.activeDryRunId.set(null);
    this.resetView(false);
  }

  private bringForward(id: string | null): void {
    // Read untracked, since the next line writes it and would otherwise set off the calling effect
    // again. The requests b, null, b open the step twice; b alone opens it once, even if the user
    // closes it afterwards.
    const isSame = id === untracked(this.lastFocused);
    this.lastFocused.set(id);
    if (!id || isSame) return;
    this.view.expandedId.set(id);
    this.afterLayout(id, (node) => this.view.center(boxOf(node)));
  }

  /**
   * Looks for the node only when the frame comes, so it gets the place from the layout of that
   * moment. If the step has gone by then, nothing runs.
   */
  private afterLayout(id: string, run: (node: LayoutNode) => void): void {
    requestAnimationFrame(() => {
      const node = this.drawing.nodeOf(id);
      if (node) run(node);
    });
  }
}

/**
 * The outermost left and right of the nodes, not a sum of widths: one at 0 that is 200 wide and
 * one at 300 that is 100 wide give 0 and 400. Needs at least one node.
 */
const sidesOf = (nodes: readonly LayoutNode[]) => ({
  left: Math.min(...nodes.map(({ x }) => x)),
  right: Math.max(...nodes.map(({ x, width }) => x + width)),
});
