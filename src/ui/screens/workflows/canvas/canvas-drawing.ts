import { Injectable, computed, inject, untracked } from '@angular/core';

import { WorkflowEditing } from '../editing/workflow-editing';
import { CanvasView } from './canvas-view';
import { boxOf, drawEdges, overlaps } from './edge-drawing';
import { type LayoutNode, calculateLayout, layoutKey } from './layout';
import { StepDrag } from './step-drag';

/** A workflow this large is easier to find one's way in with a map. */
const MAP_FROM = 8;
/** The map covers no cards when it has this room beside them, or the view this width. */
const MAP_NEEDS = { beside: 180, closed: 1200, open: 1500 };

/** Where everything of the workflow stands, and which of it is drawn. */
@Injectable()
export class CanvasDrawing {
  private readonly editing = inject(WorkflowEditing);
  private readonly view = inject(CanvasView);
  private readonly drag = inject(StepDrag);

  private readonly layoutView = computed(() => ({
    viewportWidth: this.view.viewportWidth(),
    viewportHeight: this.view.viewportHeight(),
    expandedId: this.view.expandedId(),
    activeDryRunId: this.view.activeDryRunId(),
  }));
  private readonly key = computed(() => layoutKey(this.editing.workflow(), this.layoutView()));
  /** Made anew only when its key changes: not while the user types. */
  readonly layout = computed(() => {
    this.key();
    return untracked(() => calculateLayout(this.editing.workflow(), this.layoutView()));
  });
  private readonly nodes = computed(
    () => new Map(this.layout().nodes.map((node) => [node.id, node])),
  );
  private readonly allEdges = computed(() => drawEdges(this.layout()));

  /** In use: what the user types in or drags must not go with a pan, nor the places to insert after it. */
  private readonly kept = computed(
    () =>
      new Set([
        this.view.expandedId(),
        this.view.activeDryRunId(),
        this.view.focusedId(),
        this.drag.dragStepId(),
      ]),
  );
  readonly cards = computed(() => {
    const drawn = this.view.drawn();
    return this.layout().nodes.filter(
      (node) => overlaps(boxOf(node), drawn) || this.kept().has(node.id),
    );
  });
  readonly edges = computed(() => {
    const drawn = this.view.drawn();
    return this.allEdges().filter(
      ({ box, edge }) => overlaps(box, drawn) || this.kept().has(edge.sourceId),
    );
  });

  readonly hasMap = computed(() => {
    const { viewportWidth, expandedId, activeDryRunId } = this.layoutView();
    const { nodes } = this.layout();
    const end = Math.max(...nodes.map(({ x, width }) => x + width));
    const enough = MAP_NEEDS[(expandedId ?? activeDryRunId) ? 'open' : 'closed'];
    return nodes.length >= MAP_FROM && viewportWidth >= Math.min(enough, end + MAP_NEEDS.beside);
  });

  nodeOf(id: string): LayoutNode | undefined {
    return this.nodes().get(id);
  }
}
