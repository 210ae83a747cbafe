/*
 * Translates an edge of the canvas into the list and position for a new step, or undefined if its
 * source is not found.
 */
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { type StepListAddress, whereIs } from '../editing/step-lists';
import { LOOP_BODY, type LayoutEdge, TRIGGER } from './layout';

export interface InsertionPoint {
  readonly address: StepListAddress;
  readonly position: number;
}

/** Where a step goes that is inserted on the edge. */
export function insertionPoint(
  workflow: WorkflowDefinition,
  { sourceId, branchId }: LayoutEdge,
): InsertionPoint | undefined {
  if (sourceId === TRIGGER) return { address: { of: 'workflow' }, position: 0 };
  // Must come before the lane check, since a loop's edge has a branch id too, such as
  // 'each__loopBody' for the step 'each'.
  if (branchId === sourceId + LOOP_BODY) {
    return { address: { of: 'loop', stepId: sourceId }, position: 0 };
  }
  if (branchId) return { address: { of: 'lane', branchId }, position: 0 };
  const place = whereIs(workflow, sourceId);
  return place && { address: place.address, position: place.index + 1 };
}
