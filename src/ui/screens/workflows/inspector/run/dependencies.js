import { dependencyGraph } from '#shared/workflow/dependency-graph';
import { runsByDependencies } from '#shared/workflow/structure-rules';
import { toggled } from '../step-edits';
/** For which steps a step waits. Only the workflow's own steps can wait for each other. */
/** Whether two states of a workflow look the same to one of its own steps: only the step changed. */
export function isSameAround(one, other, stepId) {
    if (!one || !other)
        return one === other;
    const isSame = (key) => one[key] === other[key];
    return (isSame('contract') &&
        isSame('variables') &&
        isSame('executionMode') &&
        one.steps.length === other.steps.length &&
        one.steps.every((step, index) => {
            const now = other.steps[index];
            const isOwn = step.id === stepId && now?.id === stepId;
            return step === now || (isOwn && step.dependsOn === now.dependsOn);
        }));
}
/** The steps that a step can wait for: no step before it in time waits for it. */
export function otherSteps(workflow, step) {
    const position = workflow.steps.findIndex(({ id }) => id === step.id);
    const own = workflow.steps[position];
    if (!own)
        return [];
    if (!runsByDependencies(workflow))
        return workflow.steps.slice(0, position);
    const { waitsFor } = dependencyGraph(workflow.steps);
    return workflow.steps.filter((other) => other !== own && !waitsFor(other, own));
}
export function upstreamOf({ steps }, step) {
    return steps.filter(({ id }) => step.dependsOn?.includes(id));
}
export function downstreamOf({ steps }, step) {
    return steps.filter(({ dependsOn }) => dependsOn?.includes(step.id));
}
export const dependencyModeNote = (workflow) => runsByDependencies(workflow)
    ? 'This step starts as soon as all of these have succeeded.'
    : 'Steps run in their order. This one is left out unless all of these have succeeded.';
export function toggleDependency(step, id) {
    const dependsOn = toggled(step.dependsOn ?? [], id);
    if (dependsOn.length > 0)
        step.dependsOn = dependsOn;
    else
        delete step.dependsOn;
}
