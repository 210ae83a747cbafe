import { stringInput } from '#shared/workflow/step-inputs';
import { resultKeyPlace } from '../editing/result-keys';
import { stepMeta } from '../step-catalog/step-catalog';
/** Types that have an editor of their own in place of fields. */
const OWN_EDITORS = new Set([
    'HTTP_REQUEST',
    'DATA_MAPPING',
    'SWARM_ORCHESTRATION',
    'REPOSITORY_CLONE',
    'TEMPLATE_RENDER',
    'CONDITION',
    'SWITCH',
]);
export const isConfigless = (type) => !OWN_EDITORS.has(type) && !stepMeta(type).inputs?.length;
export const isDatabaseType = (type) => type.startsWith('DATABASE_');
/** Types whose own editor names their result. */
const NAMED_IN_EDITOR = new Set([
    'HTTP_REQUEST',
    'REPOSITORY_CLONE',
    'TEMPLATE_RENDER',
]);
/** Where the "Output key" is stored, for types that name their result nowhere else. */
export function outputKeyPlace(type) {
    const place = resultKeyPlace(type);
    const hasField = stepMeta(type).inputs?.some(({ key }) => key === place?.key);
    return hasField || NAMED_IN_EDITOR.has(type) ? undefined : place;
}
/** Older steps name their connector as a server. */
export const connectorIdOf = (step) => stringInput(step, 'connectorId') || stringInput(step, 'serverId');
