/*
 * Turns an edge of the canvas into a list of steps and a position in it.
 */
import { whereIs } from '../editing/step-lists';
import { LOOP_BODY, TRIGGER } from './layout';
/** Where a step goes that is inserted on the edge. */
export function insertionPoint(workflow, { sourceId, branchId }) {
    if (sourceId === TRIGGER)
        return { address: { of: 'workflow' }, position: 0 };
    if (branchId === sourceId + LOOP_BODY) {
        return { address: { of: 'loop', stepId: sourceId }, position: 0 };
    }
    if (branchId)
        return { address: { of: 'lane', branchId }, position: 0 };
    // Joins and dependencies have no branch and land right after their source; an unknown source
    // gives undefined.
    const place = whereIs(workflow, sourceId);
    return place && { address: place.address, position: place.index + 1 };
}
