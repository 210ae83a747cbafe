/*
 * Picks documents of the knowledge base by id, tags, source or age and either lists them or
 * removes them. The limits are read and checked before any document is looked at, because a limit
 * that got lost would widen what is removed. The same selection serves preview and removal, so
 * both report the matches in the same form. Counts of what was removed grow only with finished
 * removals.
 */
import { NonRetryableError } from '#shared/errors';
import type { KnowledgeDocument } from '#shared/records/knowledge';
import {
  parseKnowledgeIds,
  validateCleanKnowledgeStep,
} from '#shared/steps/knowledge/rag-step-config';
import type { JsonRecord } from '#shared/workflow/json-value';

import { knowledgeService } from '../../knowledge/knowledge-service';
import { stepOutputKey } from '../../step-kit/result-keys';
import { failIfStopped } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';

const DAY_MS = 86_400_000;

/** Shows which documents of the knowledge base are out of date, or removes them. */
export const handler: StepHandler = {
  type: 'KNOWLEDGE_CLEANUP',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const scope = readScope(step.inputs, inputs);
    // A preview is the default. Documents are removed only if the input is explicitly switched
    // off.
    const dryRun = !inputs.isOff('dryRun');
    // `isIn` is called once, so all documents are measured against the same moment.
    const matched = knowledgeService.list().filter(isIn(scope));
    const removed: KnowledgeDocument[] = [];
    // A preview runs through an empty list, which leaves `removed` empty and its counts at 0.
    for (const document of dryRun ? [] : matched) {
      // Asked before each removal, so a stopped run ends between two documents. Those already
      // removed stay removed, and no result is published, as that happens after the loop.
      failIfStopped(context);
      await knowledgeService.remove(document.id);
      removed.push(document);
    }

    const key = stepOutputKey(step, 'knowledgeCleanup');
    bag.results[key] = {
      status: dryRun ? 'preview' : 'removed',
      dryRun,
      matched: matched.length,
      removed: removed.length,
      removedChunks: chunksOf(removed),
      removedIndexes: removed.filter(({ index }) => index.activeIndexVersion !== null).length,
      skipped: 0,
      appliedScope: scope,
      documents: matched.map(({ id, title, source, tags, chunkCount }) => ({
        id,
        title,
        source,
        tags,
        chunkCount,
      })),
    };
    // The two counts are also stored under keys of their own: `knowledgeCleanup` leads to
    // `knowledgeCleanupMatched` and `knowledgeCleanupRemoved`.
    bag.results[`${key}Matched`] = matched.length;
    bag.results[`${key}Removed`] = removed.length;
    log.info(
      `Knowledge Cleanup ${dryRun ? 'previewed' : 'removed'} ${matched.length} document(s) and ${chunksOf(matched)} chunk(s).`,
    );
  },
  // The fallbacks repeat what a run does without these settings, above all that `dryRun` counts as
  // on.
  summary: (settings) => ({
    tags: settings.shown('tags', 'any'),
    source: settings.shown('source', 'any'),
    olderThanDays: settings.stored('olderThanDays', 'none'),
    dryRun: settings.stored('dryRun', 'true'),
    outputKey: settings.key('outputKey', 'knowledgeCleanup'),
  }),
};

/** Only what limits the cleanup is there. */
interface Scope {
  readonly knowledgeIds?: readonly string[];
  /** In small letters. */
  readonly tags?: readonly string[];
  /**
   * In small letters, and left out for `any`, which limits nothing.
   */
  readonly source?: string;
  readonly olderThanDays?: number;
}

/** Fails when a limit that somebody set comes to nothing: without it, more would go than they meant. */
function readScope(configured: JsonRecord, inputs: StepInputs): Scope {
  // The ids are parsed after their templates are rendered, so one template may supply them.
  const knowledgeIds = parseKnowledgeIds(inputs.withRenderedTexts(configured.knowledgeIds));
  const tags = inputs.list('tags').map((tag) => tag.toLowerCase());
  const source = inputs.text('source').toLowerCase();
  const olderThanDays = inputs.number('olderThanDays');
  // Compares what was written with what is left after rendering. With the tags `old` and a
  // template that renders to nothing, only `old` would remain and match more documents. For the
  // age, a negative number or one that cannot be read counts as lost, while 0 passes.
  const lost = [
    parseKnowledgeIds(configured.knowledgeIds).length > 0 && !knowledgeIds.length && 'knowledgeIds',
    inputs.writtenList('tags').some((tag) => !inputs.render(tag).trim()) && 'tags',
    inputs.written('source') && !source && 'source',
    inputs.written('olderThanDays') && !(Number(olderThanDays) >= 0) && 'olderThanDays',
  ].filter(Boolean);
  if (lost.length > 0) {
    throw new NonRetryableError(
      `Clean Knowledge removed nothing: ${lost.join(', ')} came to nothing in this run, and without it other documents would go, too.`,
    );
  }
  // Catches the case in which nothing was configured to begin with, which the check above does not
  // notice.
  if (validateCleanKnowledgeStep({ knowledgeIds, tags, source, olderThanDays }).length > 0) {
    throw new NonRetryableError(
      'Clean Knowledge requires an explicit scope. Choose what to remove: specific knowledge items, tags, a source type, or an age limit.',
    );
  }
  // Limits without effect are left out, so `appliedScope` in the result shows only those that
  // count. An age of 0 is dropped here, too.
  return {
    ...(knowledgeIds.length > 0 && { knowledgeIds }),
    ...(tags.length > 0 && { tags }),
    ...(source && source !== 'any' && { source }),
    ...(olderThanDays && { olderThanDays }),
  };
}

/** Documents that are named go whatever else is set. */
function isIn({ knowledgeIds, tags = [], source, olderThanDays }: Scope) {
  // For 30 days this is the present time less 2,592,000,000 ms. It stays undefined without an age
  // limit.
  const newest = olderThanDays && Date.now() - olderThanDays * DAY_MS;
  return (document: KnowledgeDocument): boolean => {
    // With ids given, tags, source and age are not looked at.
    if (knowledgeIds) return knowledgeIds.includes(document.id);
    const has = new Set(document.tags.map((tag) => tag.toLowerCase()));
    // A document updated exactly at the limit still counts as recent and is kept.
    const isRecent = newest !== undefined && Date.parse(document.updatedAt) >= newest;
    // All limits must hold together, and a document needs every tag of the scope: one tagged only
    // `a` does not match `a` and `b`. Extra tags do no harm, and an empty list of tags lets all
    // through.
    return (
      !isRecent && (!source || document.source === source) && tags.every((tag) => has.has(tag))
    );
  };
}

/**
 * Used for the removed documents in the result and for the matched ones in the log, so a preview
 * can show 0 in one and a larger number in the other.
 */
const chunksOf = (documents: readonly KnowledgeDocument[]) =>
  documents.reduce((sum, { chunkCount }) => sum + chunkCount, 0);
