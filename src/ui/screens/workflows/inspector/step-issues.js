/*
 * Collects what is wrong with the inputs of a step in one list: first the checks made for its
 * type, then selected knowledge that is not among `documentIds`. An empty list means that nothing
 * was found.
 */
import { parseKnowledgeIds, validateCleanKnowledgeStep, validateRagAnswerStep, } from '#shared/steps/knowledge/rag-step-config';
import { stepMeta } from '../step-catalog/step-catalog';
import { notificationIssues } from './notification/destinations';
/** What the user should correct in the inputs of a step. */
export function stepIssues(step, { settings, documentIds }) {
    const { type, inputs } = step;
    // The keys come from the catalog, so another type with an input of kind 'knowledge' is checked
    // without a change here.
    const documentKeys = (stepMeta(type).inputs ?? [])
        .filter(({ kind }) => kind === 'knowledge')
        .map(({ key }) => key);
    return [
        ...(type === 'RAG_GENERATE' ? validateRagAnswerStep(inputs) : []),
        ...(type === 'KNOWLEDGE_CLEANUP' ? validateCleanKnowledgeStep(inputs) : []),
        ...(type === 'NOTIFICATION' && settings ? notificationIssues(step, settings) : []),
        ...documentKeys.flatMap((key) => parseKnowledgeIds(inputs[key])
            .filter((id) => !documentIds.has(id))
            .map((id) => ({
            key,
            message: `Selected knowledge "${id}" is no longer indexed or no longer exists.`,
        }))),
    ];
}
