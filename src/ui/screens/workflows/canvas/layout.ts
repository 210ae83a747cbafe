import type { WorkflowBranch, WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';

import { isControlType } from '../editing/step-lifecycle';

/** Where everything stands: a pure function of the steps, the width and what is open. */

export interface LayoutNode {
  /** A step's id, "trigger" or "complete". */
  readonly id: string;
  readonly type: 'trigger' | 'step' | 'complete';
  readonly order?: number;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface LayoutEdge {
  readonly sourceId: string;
  readonly targetId: string;
  /** What follows what, unless it says otherwise. Steps beside each other do not wait for one another. */
  readonly kind?: 'dependency' | 'beside';
  readonly branchLabel?: string;
  /** The lane that the edge leads into; the loop's id and `LOOP_BODY` for a loop's body. */
  readonly branchId?: string;
}

export interface Layout {
  readonly nodes: readonly LayoutNode[];
  readonly edges: readonly LayoutEdge[];
  /** From each step with steps inside it to what follows after all of them. Nothing is drawn for it. */
  readonly joins: readonly LayoutEdge[];
}

/** What the layout depends on besides the steps. */
export interface LayoutView {
  readonly viewportWidth: number;
  readonly viewportHeight: number;
  readonly expandedId: string | null;
  readonly activeDryRunId: string | null;
}

export const TRIGGER = 'trigger';
export const COMPLETE = 'complete';
export const LOOP_BODY = '__loopBody';
export const GAP = 60;

const TOP = 120;
const COMPACT_BELOW = 860;
const HEIGHTS = { collapsed: 112, inspector: 580, dryRun: 440 };
/** An open card is no higher than the view, with what can be done with it above: its end is in sight. */
const OPEN = { least: 280, beside: 48 };
const TRIGGER_SIZE = { width: 280, height: 140 };
const COMPLETE_HEIGHT = 108;
const SPACE_ABOVE_COMPLETE = 40;
const LAST_COLUMN = 2;

export function calculateLayout(workflow: WorkflowDefinition | null, view: LayoutView): Layout {
  if (!workflow) return { nodes: [], edges: [], joins: [] };
  const { columns, collapsed, open } = measuresFor(view.viewportWidth);
  const nodes: LayoutNode[] = [];
  const edges: LayoutEdge[] = [];
  const joins: LayoutEdge[] = [];
  /** Where the next card of each column goes. */
  const cursors = columns.map(() => TOP);
  const runsTogether = workflow.executionMode !== 'SEQUENTIAL';
  const below = (column: number) => cursors[column] ?? TOP;

  const place = (node: Omit<LayoutNode, 'x' | 'y'>, column: number, minY: number) => {
    const y = Math.max(below(column), minY);
    nodes.push({ ...node, x: columns[column] ?? 0, y });
    cursors[column] = y + node.height + GAP;
    return y;
  };

  const placeList = (
    steps: readonly WorkflowStep[],
    column: number,
    minY: number,
    followOn: string,
    together: boolean,
  ) => {
    for (const [index, step] of steps.entries()) {
      const successor = steps[index + 1]?.id ?? followOn;
      const height = heightOf(step.id, view);
      const width = height === HEIGHTS.collapsed ? collapsed : open;
      const node = { id: step.id, type: 'step', order: step.order, width, height } as const;
      const y = place(node, column, index === 0 ? minY : 0);
      const inside = innerLists(step, column);
      for (const { steps: inner, column: lane, ...edge } of inside) {
        edges.push({ sourceId: step.id, targetId: inner[0]?.id ?? successor, ...edge });
        const isLane = isControlType(step.type) && step.type !== 'ERROR_HANDLER';
        placeList(inner, lane, y, successor, isLane && runsTogether);
      }
      const isContainer = inside.length > 0 || isControlType(step.type);
      const isBeside = together && index < steps.length - 1 && !isContainer;
      const edge = { sourceId: step.id, targetId: successor };
      (isContainer ? joins : edges).push(isBeside ? { ...edge, kind: 'beside' } : edge);
    }
  };

  place({ id: TRIGGER, type: 'trigger', ...TRIGGER_SIZE }, 0, TOP);
  edges.push({ sourceId: TRIGGER, targetId: workflow.steps[0]?.id ?? COMPLETE });
  placeList(workflow.steps, 1, TOP, COMPLETE, runsTogether);
  const end = {
    id: COMPLETE,
    type: 'complete',
    width: collapsed,
    height: COMPLETE_HEIGHT,
  } as const;
  place(end, 1, Math.max(...cursors) + SPACE_ABOVE_COMPLETE);
  return { nodes, edges: [...edges, ...dependencies(workflow.steps)], joins };
}

/** Tells layouts apart: while it stays the same, so does the layout. */
export function layoutKey(workflow: WorkflowDefinition | null, view: LayoutView): string {
  const parts: (string | number)[] = [view.viewportWidth, view.viewportHeight];
  parts.push(workflow?.executionMode ?? '');
  const walk = (steps: readonly WorkflowStep[]) => {
    for (const { id, order, dependsOn, branches, loopBody } of steps) {
      const isOpen = id === view.expandedId;
      const isTried = id === view.activeDryRunId;
      parts.push([id, order, isOpen, isTried, dependsOn?.join() ?? ''].join(':'));
      for (const branch of branches ?? []) {
        parts.push(`br:${branch.id}:${branch.label}:${branch.kind}`);
        walk(branch.steps);
      }
      if (loopBody) parts.push(`loop:${loopBody.length}`);
      walk(loopBody ?? []);
    }
  };
  walk(workflow?.steps ?? []);
  return parts.join('|');
}

function measuresFor(viewportWidth: number) {
  if (viewportWidth >= COMPACT_BELOW) return { columns: [80, 520, 960], collapsed: 320, open: 620 };
  const open = Math.max(360, Math.min(viewportWidth - 96, 660));
  const pitch = Math.max(360, open + 80);
  return { columns: [56, 56 + pitch, 56 + 2 * pitch], collapsed: 300, open };
}

function heightOf(id: string, { expandedId, activeDryRunId, viewportHeight }: LayoutView): number {
  if (id !== expandedId && id !== activeDryRunId) return HEIGHTS.collapsed;
  const wanted = id === expandedId ? HEIGHTS.inspector : HEIGHTS.dryRun;
  return Math.max(Math.min(wanted, viewportHeight - OPEN.beside), OPEN.least);
}

/** The lanes of a control step and the body of a loop, with the columns that they stand in. */
function innerLists(step: WorkflowStep, column: number) {
  if (isControlType(step.type)) {
    return (step.branches ?? []).map((branch, index) => ({
      steps: branch.steps,
      column: Math.min(Math.max(column + laneShift(step, index), 0), LAST_COLUMN),
      branchLabel: labelOf(branch),
      branchId: branch.id,
    }));
  }
  if (step.type !== 'LOOP_STEPS') return [];
  const steps = step.loopBody ?? [];
  const branchLabel = steps.length > 0 ? 'Loop body' : 'Loop body (empty)';
  return [{ steps, column, branchLabel, branchId: step.id + LOOP_BODY }];
}

/** A switch opens to both sides and then stays; the others keep their first lane below them. */
function laneShift({ type }: WorkflowStep, index: number): number {
  if (type === 'SWITCH') return [-1, 1][index] ?? 0;
  return index === 0 ? 0 : 1;
}

const labelOf = ({ label, kind }: WorkflowBranch) => label || (kind === 'else' ? 'Else' : 'When');

/** Only those among the workflow's own steps are drawn. */
function dependencies(steps: readonly WorkflowStep[]): LayoutEdge[] {
  const ids = new Set(steps.map(({ id }) => id));
  return steps.flatMap(({ id, dependsOn = [] }) =>
    dependsOn
      .filter((needed) => ids.has(needed))
      .map((needed) => ({ sourceId: needed, targetId: id, kind: 'dependency' as const })),
  );
}
