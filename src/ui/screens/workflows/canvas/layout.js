/*
 * Computes where the cards of a workflow stand and which edges join them, in three columns that
 * fill from top to bottom. calculateLayout puts the trigger in the first column, walks the steps
 * from the second on, going into lanes and loop bodies, and sets the closing card below
 * everything. A cursor for each column holds the next free height, so the order of placing decides
 * the positions. layoutKey condenses the same input into a string by which callers can tell
 * whether a layout is still good.
 */
import { isControlType } from '../editing/step-lifecycle';
export const TRIGGER = 'trigger';
export const COMPLETE = 'complete';
/**
 * Added to a loop's id to form the branch id of its body; insertionPoint recognizes loops by it.
 */
export const LOOP_BODY = '__loopBody';
export const GAP = 60;
const TOP = 120;
const COMPACT_BELOW = 860;
const HEIGHTS = { collapsed: 112, inspector: 580, dryRun: 440 };
const TRIGGER_SIZE = { width: 280, height: 140 };
const COMPLETE_HEIGHT = 108;
const SPACE_ABOVE_COMPLETE = 40;
const LAST_COLUMN = 2;
export function calculateLayout(workflow, view) {
    if (!workflow)
        return { nodes: [], edges: [], joins: [] };
    const { columns, collapsed, open } = measuresFor(view.viewportWidth);
    const nodes = [];
    const edges = [];
    const joins = [];
    /** Where the next card of each column goes. */
    const cursors = columns.map(() => TOP);
    const below = (column) => cursors[column] ?? TOP;
    // Never above the column's cursor, but lower if minY asks for it. The cursor then moves past
    // the card and a gap: 112 high at 120 gives 292.
    const place = (node, column, minY) => {
        const y = Math.max(below(column), minY);
        nodes.push({ ...node, x: columns[column] ?? 0, y });
        cursors[column] = y + node.height + GAP;
        return y;
    };
    // Places a list and, depth first, the lists inside it. followOn is where the last step leads,
    // so the ends of nested lanes point to what comes after their container.
    const placeList = (steps, column, minY, followOn) => {
        for (const [index, step] of steps.entries()) {
            const successor = steps[index + 1]?.id ?? followOn;
            const height = heightOf(step.id, view);
            const width = height === HEIGHTS.collapsed ? collapsed : open;
            const node = { id: step.id, type: 'step', order: step.order, width, height };
            // A list's first step starts no higher than its container. A lane in the next column
            // thus begins level with it, and one in the same column below it.
            const y = place(node, column, index === 0 ? minY : 0);
            const inside = innerLists(step, column);
            for (const { steps: inner, column: lane, ...edge } of inside) {
                // An empty lane has no first step and leads straight to the successor.
                edges.push({ sourceId: step.id, targetId: inner[0]?.id ?? successor, ...edge });
                placeList(inner, lane, y, successor);
            }
            // The way on from a container is a join, even for a control step without lanes, as its
            // lanes already draw the lines.
            const isContainer = inside.length > 0 || isControlType(step.type);
            (isContainer ? joins : edges).push({ sourceId: step.id, targetId: successor });
        }
    };
    place({ id: TRIGGER, type: 'trigger', ...TRIGGER_SIZE }, 0, TOP);
    edges.push({ sourceId: TRIGGER, targetId: workflow.steps[0]?.id ?? COMPLETE });
    placeList(workflow.steps, 1, TOP, COMPLETE);
    const end = {
        id: COMPLETE,
        type: 'complete',
        width: collapsed,
        height: COMPLETE_HEIGHT,
    };
    // The cursors already include a gap of 60, so the card stands 100 below the lowest one in any
    // column.
    place(end, 1, Math.max(...cursors) + SPACE_ABOVE_COMPLETE);
    return { nodes, edges: [...edges, ...dependencies(workflow.steps)], joins };
}
/** Tells layouts apart: while it stays the same, so does the layout. */
export function layoutKey(workflow, view) {
    // Step names and the viewport's height are left out, as the layout reads neither.
    const parts = [view.viewportWidth];
    const walk = (steps) => {
        for (const { id, order, dependsOn, branches, loopBody } of steps) {
            const isOpen = id === view.expandedId;
            const isTried = id === view.activeDryRunId;
            parts.push([id, order, isOpen, isTried, dependsOn?.join() ?? ''].join(':'));
            for (const branch of branches ?? []) {
                parts.push(`br:${branch.id}:${branch.label}:${branch.kind}`);
                walk(branch.steps);
            }
            if (loopBody)
                parts.push(`loop:${loopBody.length}`);
            walk(loopBody ?? []);
        }
    };
    walk(workflow?.steps ?? []);
    return parts.join('|');
}
function measuresFor(viewportWidth) {
    if (viewportWidth >= COMPACT_BELOW)
        return { columns: [80, 520, 960], collapsed: 320, open: 620 };
    // Open cards shrink with the view, between 360 and 660. A width of 600 gives 504, so the
    // columns are 584 apart, at 56, 640 and 1224.
    const open = Math.max(360, Math.min(viewportWidth - 96, 660));
    const pitch = Math.max(360, open + 80);
    return { columns: [56, 56 + pitch, 56 + 2 * pitch], collapsed: 300, open };
}
function heightOf(id, { expandedId, activeDryRunId }) {
    // An expanded step keeps the inspector's height even while its dry run is active.
    if (id === expandedId)
        return HEIGHTS.inspector;
    return id === activeDryRunId ? HEIGHTS.dryRun : HEIGHTS.collapsed;
}
/** The lanes of a control step and the body of a loop, with the columns that they stand in. */
function innerLists(step, column) {
    if (isControlType(step.type)) {
        // Shifted lanes are held within the three columns. From the middle one, four lanes of a
        // switch get columns 0, 2, 1 and 1; from the last one, both lanes of a condition stay
        // there, one below the other.
        return (step.branches ?? []).map((branch, index) => ({
            steps: branch.steps,
            column: Math.min(Math.max(column + laneShift(step, index), 0), LAST_COLUMN),
            branchLabel: labelOf(branch),
            branchId: branch.id,
        }));
    }
    if (step.type !== 'LOOP_STEPS')
        return [];
    const steps = step.loopBody ?? [];
    const branchLabel = steps.length > 0 ? 'Loop body' : 'Loop body (empty)';
    return [{ steps, column, branchLabel, branchId: step.id + LOOP_BODY }];
}
/** A switch opens to both sides and then stays; the others keep their first lane below them. */
function laneShift({ type }, index) {
    if (type === 'SWITCH')
        return [-1, 1][index] ?? 0;
    return index === 0 ? 0 : 1;
}
const labelOf = ({ label, kind }) => label || (kind === 'else' ? 'Else' : 'When');
/** Only those among the workflow's own steps are drawn. */
function dependencies(steps) {
    const ids = new Set(steps.map(({ id }) => id));
    // The edge runs from the needed step to the one that needs it. Ids from inside lanes or loops
    // are filtered out here.
    return steps.flatMap(({ id, dependsOn = [] }) => dependsOn
        .filter((needed) => ids.has(needed))
        .map((needed) => ({ sourceId: needed, targetId: id, kind: 'dependency' })));
}
