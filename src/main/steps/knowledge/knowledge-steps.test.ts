/*
 * Runs the knowledge steps through their registered handlers, on real files and with a model
 * server of the fixture as provider. `startRun` makes a run with its own task id, and `run`
 * executes one step in it. Steps of the same run share one bag, so a later step can refer to what
 * an earlier one left there. The handlers and `knowledgeService` work on the same knowledge base,
 * which lets the tests count and list what a step has stored or removed.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';

import { providerAt } from '../../../../tests/peers/model-server/provider';
import { knowledgeService } from '../../knowledge/knowledge-service';
import { useKnowledge } from '../../knowledge/knowledge.fixture';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { taskWorkspaceDir } from '../../tasks/task-workspace';
import { getStepHandler } from '../handlers';

/**
 * The exact counts and lists below rely on each test beginning with an empty knowledge base.
 */
const given = useKnowledge();

/**
 * Counts on through the whole file, so no two runs share a task id or the folder derived from it.
 */
let tasks = 0;
/** A run with the given files, in a folder of its own or in one that the user chose. */
function startRun(files: Readonly<Record<string, string>> = {}, folder?: string) {
  const sample = sampleContext();
  const task = { ...sample.task, id: `TK${++tasks}` };
  // Without `folder` the run works in the folder of its task, where the ingest passes the workflow
  // id as owner. With `folder` it passes none.
  const workspaceDir = folder ?? taskWorkspaceDir(task.id);
  mkdirSync(join(workspaceDir, 'docs'), { recursive: true });
  for (const [name, text] of Object.entries(files)) {
    writeFileSync(join(workspaceDir, 'docs', name), text);
  }
  const providers = [providerAt(given.server, 'OLLAMA_NATIVE')];
  const context = sampleContext({}, {}, { workspaceDir, task, providers });
  const run = async (type: StepType, inputs: JsonRecord) => {
    const handler = await getStepHandler(type);
    await handler.execute(sampleStep('step', type, inputs), context);
    // This is the bag's own object, not a copy, so a result taken from one step also shows what
    // later steps of the run write.
    return context.bag.results;
  };
  return { run, context };
}

const FILES = { 'tea.md': 'Brew green tea for two minutes.', 'trams.txt': 'Trams run all night.' };
const INGEST = { paths: 'docs', title: 'Guide {{ fileName }}' };

test('each night the same workflow takes its files in, and answers from them', async () => {
  const ids: unknown[] = [];
  for (const night of [1, 2]) {
    // The second night has another task and another folder with the same texts, so the documents
    // cannot be recognised by their full paths.
    const { run, context } = startRun(FILES);
    const results = await run('KNOWLEDGE_INGEST', INGEST);
    expect(results).toMatchObject({
      knowledgeIngestSuccess: true,
      knowledgeIngest: { documents: [{ title: 'Guide tea.md' }, {}], errors: [] },
    });
    ids.push(results.knowledgeIngestIds);
    // With no errors, no `Skipped` warning follows the closing line, so that line is the last one.
    // On the second night it ends with "2 of them unchanged."
    expect(context.lines.at(-1)).toContain(night === 1 ? '2 document(s) indexed' : '2 of them');
    await run('RAG_GENERATE', {
      question: 'How long does green tea brew?',
      retrievalMode: 'selected',
      knowledgeIds: '{{ results.knowledgeIngestIds }}',
      topK: '1',
    });
    // `results` came from the ingest, but holds the answer too because both steps write to the
    // same object.
    expect(results).toMatchObject({
      ragAnswer: expect.stringMatching(/\S/),
      ragAnswerGrounded: true,
      ragAnswerSources: [{ title: 'Guide tea.md' }],
      ragAnswerCount: 1,
    });
  }
  // Equal ids and a count of 2 instead of 4 show that the second night reused the documents.
  expect(ids[1]).toEqual(ids[0]);
  expect(knowledgeService.count()).toBe(2);
});

test('the files of two folders of the user are never taken for each other', async () => {
  for (const name of ['one', 'two']) {
    // Both files are `docs/a.txt` within their workspace. Only the chosen folder tells them apart.
    const { run } = startRun({ 'a.txt': `Text ${name}` }, join(given.folder, name));
    await run('KNOWLEDGE_INGEST', { paths: 'docs', title: name });
  }
  expect(knowledgeService.list().map(({ title }) => title)).toEqual(['two', 'one']);
});

test('an ingest that finds nothing fails, and says why', async () => {
  const { run, context } = startRun({ 'picture.png': 'png' });
  await expect(run('KNOWLEDGE_INGEST', { paths: 'docs' })).rejects.toThrow(
    'Knowledge Ingest indexed nothing. docs/picture.png: Unsupported file type.',
  );
  // The results were written before the step threw, so the failure can be read from the bag.
  expect(context.bag.results.knowledgeIngestSuccess).toBe(false);
  await expect(run('KNOWLEDGE_INGEST', { paths: '{{ results.gone }}' })).rejects.toThrow(
    'requires at least one file or folder path',
  );
});

test('finds passages for later steps', async () => {
  const { run } = startRun(FILES);
  await run('KNOWLEDGE_INGEST', { paths: 'docs', title: 'Guide', tags: 'city' });
  // `City` differs in case from the tag given at the ingest, and `txt` was not among the tags
  // given there.
  const inputs = { query: 'trams at night', k: '1', tags: 'City, txt' };
  const { knowledge, knowledgeContext } = await run('KNOWLEDGE_QUERY', inputs);
  // Two files under one plain title get their file names added. A single file keeps the title as
  // it stands, as in the test with two folders.
  expect(knowledge).toMatchObject({ hits: [{ title: 'Guide — trams.txt' }], grounded: true });
  expect(knowledgeContext).toContain('[source: docs/trams.txt, chunk: 1]');
});

test('says that it does not know, unless the agent may add something', async () => {
  const { run, context } = startRun();
  // Nothing has been ingested, so the strict answer is the fixed text and no model is asked.
  const strict = await run('RAG_GENERATE', { query: 'Why?' });
  expect(strict.ragAnswer).toContain('does not contain enough information');
  expect(strict.ragAnswerGrounded).toBe(false);
  const open = await run('RAG_GENERATE', { query: 'Why?', allowOutsideContext: 'yes' });
  expect(open.ragAnswer).not.toContain('does not contain enough information');
  context.bag.results.text = 'Because.';
  // Text from an earlier step counts as ground for the answer although no search took place, hence
  // grounded with a count of 0.
  const provided = await run('RAG_GENERATE', { query: 'Why?', context: '{{ results.text }}' });
  expect(provided).toMatchObject({ ragAnswerGrounded: true, ragAnswerCount: 0 });
});

test.each<[failure: string, inputs: JsonRecord]>([
  ['requires a question', { query: ' ' }],
  ['must be between 1 and 25.', { query: 'Why?', topK: '40' }],
  ['context resolved to empty text', { query: 'Why?', context: '{{ results.gone }}' }],
  [
    'RAG Answer cannot run: This knowledge item no longer exists. Index it on the Knowledge page',
    { query: 'Why?', retrievalMode: 'selected', knowledgeIds: ['gone'] },
  ],
])('an answer says %j', async (failure, inputs) => {
  await expect(startRun().run('RAG_GENERATE', inputs)).rejects.toThrow(failure);
});

test('shows what a cleanup would remove, and removes no more than that', async () => {
  const { run } = startRun({ 'old.txt': 'Old', 'new.txt': 'New' });
  for (const tag of ['old', 'new']) {
    await run('KNOWLEDGE_INGEST', { paths: `docs/${tag}.txt`, title: tag, tags: `Doc, ${tag}` });
  }
  // Both documents carry `doc`, but only one carries `old` as well, so the tags must all match, in
  // any case. Without `dryRun` the step only previews.
  const preview = await run('KNOWLEDGE_CLEANUP', { tags: 'doc, OLD' });
  expect(preview).toMatchObject({
    knowledgeCleanup: { status: 'preview', documents: [{ title: 'old' }] },
    knowledgeCleanupMatched: 1,
    knowledgeCleanupRemoved: 0,
  });

  const gone = '{{ results.gone }}';
  // A limit that resolves to nothing must stop the cleanup. If it were dropped instead, `doc`
  // alone would match both documents and remove them. The last entry sets no real limit at all.
  for (const inputs of [
    { tags: 'doc', knowledgeIds: gone },
    { tags: `doc, ${gone}` },
    { tags: 'doc', source: gone },
    { tags: 'doc', olderThanDays: gone },
    { source: 'any' },
  ]) {
    const cleanup = run('KNOWLEDGE_CLEANUP', { ...inputs, dryRun: 'false' });
    await expect(cleanup).rejects.toThrow('Clean Knowledge');
  }
  // Both documents were made a moment ago, so an age of one day matches neither, and this is no
  // failure.
  await run('KNOWLEDGE_CLEANUP', { tags: 'doc', olderThanDays: '1', dryRun: 'false' });
  expect(knowledgeService.count()).toBe(2);

  const removed = await run('KNOWLEDGE_CLEANUP', { tags: 'old', dryRun: 'false' });
  expect(removed).toMatchObject({ knowledgeCleanup: { status: 'removed', removedChunks: 1 } });
  expect(knowledgeService.list()).toMatchObject([{ title: 'new' }]);
});
