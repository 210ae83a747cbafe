/*
 * Draws one workflow step on the canvas and turns focus, keys and drags on it into calls to shared
 * services. The node input says where the card stands, while the step's content is read afresh
 * from WorkflowEditing by id. CanvasView holds the ids of the expanded, tried and focused cards,
 * and the card derives its own state by comparing them with its node. An effect carries focusedId
 * to the browser focus, while onFocus and onBlur carry it back, each taking care not to undo the
 * other.
 */
import { Component, ElementRef, computed, effect, inject, input, signal } from '@angular/core';

import { counted } from '#shared/text/counted';
import type { WorkflowStep } from '#shared/workflow/definition';

import { IconComponent } from '../../../kit/icon/icon';
import { ProviderStore } from '../../../services/provider-store';
import { WorkflowAgents } from '../agents/workflow-agents';
import { StepDryRunComponent } from '../dry-run/step-dry-run';
import { isControlType } from '../editing/step-lifecycle';
import { numberOf } from '../editing/step-lists';
import { WorkflowEditing } from '../editing/workflow-editing';
import { stepMeta } from '../step-catalog/step-catalog';
import { contractFor, nodeContractTitle } from '../variables/step-contract';
import { StepInspectorComponent } from '../inspector/step-inspector';
import { CanvasView } from './canvas-view';
import { boxOf } from './edge-drawing';
import type { LayoutNode } from './layout';
import { StepActions } from './step-actions';
import { StepDrag } from './step-drag';
import { StepToolbarComponent } from './step-toolbar';

/** A step on the canvas, with its inspector and its test panel while they are open. */
@Component({
  selector: 'qx-step-card',
  imports: [IconComponent, StepDryRunComponent, StepInspectorComponent, StepToolbarComponent],
  host: {
    role: 'group',
    tabindex: '0',
    '[attr.aria-label]': '"Step " + number() + ": " + step()?.name',
    '[attr.data-node-id]': 'node().id',
    '[attr.data-step-id]': 'node().id',
    '[attr.draggable]': '!isOpen() || null',
    '[class.is-disabled]': '!step()?.enabled',
    '[class.is-editing]': 'isEditing()',
    '[class.is-tried]': 'isTried()',
    '[class.is-control]': 'isControl()',
    '[class.is-invalid]': 'invalid()',
    '[class.is-dragged]': 'drag.dragStepId() === node().id',
    '[class.is-drop-before]': 'dropSide() === "before"',
    '[class.is-drop-after]': 'dropSide() === "after"',
    '(mouseenter)': 'isNear.set(true)',
    '(mouseleave)': 'isNear.set(false)',
    '(focusin)': 'onFocus($event)',
    '(focusout)': 'onBlur($event)',
    '(keydown)': 'onKey($event)',
    '(dragstart)': 'drag.start($event, node().id, element)',
    '(dragleave)': 'onDragLeave($event)',
    '(drop)': 'drag.drop($event, node().id)',
    '(dragend)': 'drag.end()',
  },
  templateUrl: './step-card.html',
  styleUrls: ['./card.css', './step-card.css'],
})
export class StepCardComponent {
  private readonly editing = inject(WorkflowEditing);
  private readonly view = inject(CanvasView);
  private readonly agents = inject(WorkflowAgents);
  /**
   * This is the signal itself, not its value; agentStatus calls it, so the template updates once
   * loading ends.
   */
  private readonly areAgentsKnown = inject(ProviderStore).loaded;
  /**
   * Held as a member because a template cannot see the module's imports.
   */
  protected readonly counted = counted;
  protected readonly actions = inject(StepActions);
  protected readonly drag = inject(StepDrag);
  /**
   * Serves as the boundary for the handlers: events from within it bubble to the host, and
   * contains tells whether focus or pointer really left.
   */
  protected readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /**
   * Not yet set while the constructor runs; the listener and the effect there read it later.
   */
  readonly node = input.required<LayoutNode>();
  /** The host's check found something wrong with the step. */
  readonly invalid = input(false);

  /** Always the step as it is now: the layout outlives edits. Gone for a moment after a deletion. */
  protected readonly step = computed(() => this.editing.places().get(this.node().id)?.step);
  /**
   * While the step is gone, numberOf gets order 0, so the label still has a number to show.
   */
  protected readonly number = computed(() => numberOf(this.step() ?? { order: 0 }));
  protected readonly isEditing = computed(() => this.view.expandedId() === this.node().id);
  protected readonly isTried = computed(() => this.view.activeDryRunId() === this.node().id);
  /**
   * Drives the draggable binding: true becomes null there, the attribute goes, and text in an open
   * card can be selected without dragging it.
   */
  protected readonly isOpen = computed(() => this.isEditing() || this.isTried());
  /**
   * LOG_OUTPUT is a type without lanes, so a step that is gone does not look like a control step.
   */
  protected readonly isControl = computed(() => isControlType(this.step()?.type ?? 'LOG_OUTPUT'));
  /** The toolbar is there for the card that the user is at. */
  protected readonly isNear = signal(false);
  /**
   * Three ways to be at a card: the pointer is over it, it is open, or it holds the focus, which
   * covers users without a mouse.
   */
  protected readonly hasToolbar = computed(
    () => this.isNear() || this.isOpen() || this.view.focusedId() === this.node().id,
  );
  /**
   * Depends on two signals of StepDrag; for a card that is not under the drag, isAfter is not even
   * read.
   */
  protected readonly dropSide = computed(() => {
    if (this.drag.dragOverStepId() !== this.node().id) return undefined;
    return this.drag.isAfter() ? 'after' : 'before';
  });

  protected readonly meta = stepMeta;
  protected readonly contractFor = contractFor;
  protected readonly contractTitle = nodeContractTitle;
  /**
   * Undefined stands for "not known yet", as distinct from any status that WorkflowAgents reports.
   */
  protected readonly agentStatus = (step: WorkflowStep) =>
    this.areAgentsKnown() ? this.agents.agentAssignmentStatus(step) : undefined;
  protected readonly agentHint = (step: WorkflowStep) => this.agents.agentHint(step);

  constructor() {
    // Listened to here: in the template, each of these many events would check the card for changes.
    this.element.addEventListener('dragover', (event) =>
      this.drag.over(event, this.node().id, this.element),
    );
    // Runs again when focusedId or the node changes. That is how a step just added or moved gets
    // the focus: StepActions sets the id and the card follows.
    effect(() => {
      const isWanted = this.view.focusedId() === this.node().id;
      // Focus on a field within the card counts as focus on the card, so typing is not
      // interrupted.
      if (isWanted && !this.element.contains(document.activeElement)) this.focus();
    });
  }

  focus(): void {
    // Scrolling is suppressed because revealCard moves the canvas when that is wanted.
    this.element.focus({ preventScroll: true });
  }

  protected onFocus({ target }: FocusEvent): void {
    // Set for fields inside the card too, since focusin bubbles; this keeps the toolbar while the
    // user works in them.
    this.view.focusedId.set(this.node().id);
    if (target !== this.element) return;
    // Keyboard users may tab to a card out of sight, so it is brought into view.
    if (this.element.matches(':focus-visible')) return this.view.revealCard(boxOf(this.node()));
    // A press gives the keys to the canvas. Later: a browser drags nothing that loses the focus now.
    setTimeout(() => {
      // By now the user or the effect of another card may have moved the focus; then nothing is
      // left to hand over.
      if (document.activeElement !== this.element) return;
      // The viewport lies outside the card, so onBlur follows and clears focusedId. If it stayed
      // set, the effect could claim the focus again.
      this.element.closest<HTMLElement>('.viewport')?.focus({ preventScroll: true });
    });
  }

  protected onBlur({ relatedTarget }: FocusEvent): void {
    // relatedTarget is null when the focus goes nowhere in the page, and the instanceof check
    // counts that as leaving.
    const stays = relatedTarget instanceof Node && this.element.contains(relatedTarget);
    // Clears only its own id: when StepActions names a new card, the old card blurs after
    // focusedId has already changed.
    if (!stays && this.view.focusedId() === this.node().id) this.view.focusedId.set(null);
  }

  protected onKey(event: KeyboardEvent): void {
    if (event.target !== this.element) {
      // Out of a field and back to its card. The next Escape closes that.
      if (event.key === 'Escape' && !event.defaultPrevented) {
        // Marks this Escape as used, so that a listener further out which checks defaultPrevented
        // does not also act on it.
        event.preventDefault();
        this.focus();
      }
      // The other keys belong to the field: Enter in a text area must not close the inspector
      // around it.
      return;
    }
    if (event.key !== 'Enter' && event.key !== ' ') return;
    // Stops Space from scrolling, as a button would.
    event.preventDefault();
    this.actions.toggleEdit(this.node().id);
  }

  protected onDragLeave({ relatedTarget }: DragEvent): void {
    // Moving between the card's own children also fires dragleave; without this check the drop
    // mark would flicker.
    const stays = relatedTarget instanceof Node && this.element.contains(relatedTarget);
    if (!stays) this.drag.leave(this.node().id);
  }
}
