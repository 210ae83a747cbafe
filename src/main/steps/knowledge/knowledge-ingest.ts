/*
 * Renders the inputs of a step, hands the paths to `ragService.ingest` and turns what comes back
 * into results for later steps. Documents indexed now and documents found unchanged count alike as
 * usable, so taking in the same files again still succeeds. The results go into the bag before the
 * step decides whether it has failed. The owner passed along depends on where the run works, and
 * the title keeps a few placeholders for the ingest to fill in.
 */
import { NonRetryableError } from '#shared/errors';
import type { KnowledgeDocument } from '#shared/records/knowledge';
import { oneOf } from '#shared/one-of';
import type { StepContext } from '#shared/workflow/step-context';

import { type IngestResult, ragService } from '../../knowledge/rag-service';
import { isStaticallyWithin } from '../../security/path-guard';
import { stepOutputKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { taskWorkspaceDir } from '../../tasks/task-workspace';

const SOURCES = ['file', 'manual', 'url', 'lesson'] as const;
const DEFAULT_FILES = 30;
const DEFAULT_DEPTH = 4;
/**
 * Limits the warnings and the reasons in the final error. The full list stays in `errors` of the
 * result.
 */
const MOST_TOLD = 3;

/** Takes files and folders of the workspace into the knowledge base. */
export const handler: StepHandler = {
  type: 'KNOWLEDGE_INGEST',
  async execute(step, context) {
    const { bag, log, signal, workspaceDir } = context;
    const inputs = new StepInputs(step.inputs, context);
    const listed = inputs.items('paths');
    // `filePaths` is read only when `paths` yields no entry. The two are never merged.
    const paths = listed.length > 0 ? listed : inputs.items('filePaths');
    if (paths.length === 0) {
      throw new NonRetryableError(
        'Knowledge Ingest requires at least one file or folder path that resolves at runtime.',
      );
    }
    if (!workspaceDir) throw new Error('This run has no workspace folder.');
    log.info(`Ingesting ${paths.length} RAG path(s) into Knowledge...`);
    // A `maxFiles` or `maxDepth` of 0 counts as not given because of `||`, and becomes 30 or 4.
    const ingested = await ragService.ingest(
      {
        workspaceDir,
        paths,
        title: titlePattern(inputs),
        tags: inputs.list('tags'),
        source: oneOf(inputs.written('source').toLowerCase(), SOURCES, 'file'),
        maxFiles: inputs.number('maxFiles') || DEFAULT_FILES,
        maxDepth: inputs.number('maxDepth') || DEFAULT_DEPTH,
        owner: ownerOf(context),
      },
      signal,
    );

    const key = stepOutputKey(step, 'knowledgeIngest');
    const result = resultOf(ingested);
    // Stored before the check at the end, so that `success: false` and the errors remain in the
    // bag when the step throws.
    bag.results[key] = result;
    bag.results[`${key}Ids`] = result.knowledgeIds;
    bag.results[`${key}Success`] = result.success;
    const { documents, unchanged, stats, skipped } = ingested;
    // Unchanged files can also stand in `skipped`, hence "of them": two files taken in again read
    // as 2 skipped, 2 of them unchanged.
    const same = unchanged.length > 0 ? ` ${unchanged.length} of them unchanged.` : '';
    log.info(
      `Knowledge ingest complete: ${documents.filter(isIndexed).length} document(s) indexed, ${stats.chunks} chunk(s), ${skipped.length} skipped.${same}`,
    );
    for (const error of result.errors.slice(0, MOST_TOLD)) log.warn(`Skipped ${error}`);
    // One usable document is enough for the step to pass, even if other files were missed. That
    // case shows only in `success` and the warnings.
    if (result.documents.length > 0) return;
    const reasons = result.errors.slice(0, MOST_TOLD).join('; ');
    throw new Error(
      `Knowledge Ingest indexed nothing. ${reasons || 'No readable content was found.'}`,
    );
  },
  summary: (settings) => ({
    paths: settings.shown(['paths', 'filePaths']),
    tags: settings.shown('tags', 'rag'),
    maxFiles: settings.stored('maxFiles', DEFAULT_FILES),
    outputKey: settings.key('outputKey', 'knowledgeIngest'),
  }),
};

/** What later steps can answer from, whether it was taken in now or is still the same as before. */
function resultOf({ documents, unchanged, skipped, stats }: IngestResult) {
  const usable = [...documents.filter(isIndexed), ...unchanged];
  // Matches the uri of unchanged documents with the path of skipped files. Without this, a second
  // ingest of the same files would report each of them as an error.
  const isSame = new Set(unchanged.map(({ uri }) => uri));
  const missed = skipped.filter(({ path }) => !isSame.has(path));
  return {
    success: missed.length === 0 && usable.length > 0,
    documents: usable.map(({ id, title, index, chunkCount }) => ({
      knowledgeId: id,
      title,
      contentVersion: index.contentVersion,
      indexVersion: index.activeIndexVersion,
      status: index.status,
      chunkCount,
    })),
    knowledgeIds: usable.map(({ id }) => id),
    chunkCount: stats.chunks,
    skipped,
    errors: missed.map(({ path, reason }) => `${path}: ${reason}`),
    stats,
  };
}

const isIndexed = ({ index }: KnowledgeDocument) => index.status === 'indexed';

/**
 * A run that was given no folder works in a new one each time, where a workflow knows its files by
 * their names. In a folder of the user each file has its place.
 */
function ownerOf({ task, workflow, workspaceDir }: StepContext): string | undefined {
  return isStaticallyWithin(taskWorkspaceDir(task.id), workspaceDir) ? workflow.id : undefined;
}

/** These names are for the ingest, which fills them in for each file. */
const OF_EACH_FILE = /\{\{\s*(fileName|filePath|index)\s*\}\}/g;

/**
 * Hides the placeholders of the ingest while the rest is rendered, since the run has no value for
 * them. `Guide {{ fileName }}` becomes `Guide `, the name between two private-use characters, then
 * `Guide {{fileName}}` again. A reference such as `{{ results.topic }}` is not hidden and is
 * rendered here, once for all files.
 */
function titlePattern(inputs: StepInputs): string {
  const kept = inputs.written('title').replace(OF_EACH_FILE, '\ue000$1\ue000');
  return inputs.render(kept).replace(/\ue000(\w+)\ue000/g, '{{$1}}');
}
