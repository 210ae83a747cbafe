/*
 * Runs `ragService` on real files in a temporary folder, with the database, worker programs and
 * model server that `useKnowledge` sets up. A test writes a folder through `place`, takes it in,
 * and then checks the documents, the skipped files and the passages that a question finds. The
 * tests share the database folder and the counter of places, so each call of `place` gets a path
 * of its own. The search index is dropped after each test.
 */
import { mkdirSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { expect, onTestFinished, test, vi } from 'vitest';

import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { workerPool } from '../workers/worker-pool';
import { filesAt } from './discover-files';
import { knowledgeService } from './knowledge-service';
import { MODEL, useKnowledge } from './knowledge.fixture';
import { ragService } from './rag-service';

/**
 * The worker named `pdf` is needed without any real PDF here: whole HTML pages go through it as
 * well.
 */
const { folder } = useKnowledge({ pdf: './pdf/entry.ts' });

/**
 * Counts up through the whole file, giving `place-1`, `place-2` and so on, so no test finds the
 * files of another.
 */
let places = 0;
/** A new folder with the given files. */
function place(files: Readonly<Record<string, string | Buffer>>): string {
  const root = join(folder, `place-${++places}`);
  for (const [path, content] of Object.entries(files)) {
    // A name such as `notes/wide.txt` needs its folder first. With no files given the loop does
    // not run, and the returned folder does not exist.
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), content);
  }
  return root;
}

/**
 * Joins path and reason into one line, so that a comparison covers both and their order.
 */
const reasons = ({ skipped }: { skipped: readonly { path: string; reason: string }[] }) =>
  skipped.map(({ path, reason }) => `${path}: ${reason}`);

test('takes in the files of a folder, and tells what it leaves out', async () => {
  // Each file stands for one case: UTF-16 with a byte order mark, a text that is empty once
  // trimmed, an unsupported type, a folder too deep, and `node_modules`, which is passed over
  // without being reported.
  const workspaceDir = place({
    'guide.md': '# Tea\nBrew it for four minutes.\n\n# Coffee\nGrind the beans.',
    'notes/wide.txt': Buffer.from('\ufeffZürich has trams.', 'utf16le'),
    'notes/empty.txt': ' ',
    'notes/picture.png': 'png',
    'a/b/c/deep.txt': 'deep',
    'node_modules/x.txt': 'never',
  });
  // The link lies inside the workspace but leads to the folder above it, so the real target
  // decides, not the path.
  symlinkSync(folder, join(workspaceDir, 'out-of-here'));
  // With a depth of 2, `a/b` is still entered and `a/b/c` is not. The tags come as one string and
  // are split at the comma.
  const input = { workspaceDir, paths: ['.', '../orvane.db', 'gone'], maxDepth: 2, tags: 'Tea, a' };
  const result = await ragService.ingest(input);

  expect(result.documents).toMatchObject([
    { title: 'guide.md', uri: 'guide.md', tags: ['rag', 'Tea', 'a', 'md'] },
    { title: 'wide.txt', uri: 'notes/wide.txt', index: { status: 'indexed' } },
  ]);
  // What discovery leaves out comes first. The empty file is last because that shows only when it
  // is read.
  expect(reasons(result)).toEqual([
    'a/b/c: Folder depth exceeds 2.',
    'notes/picture.png: Unsupported file type.',
    'out-of-here: Path is outside the task workspace and was rejected.',
    '../orvane.db: Path is outside the task workspace and was rejected.',
    expect.stringMatching(/^gone: There is no such file/),
    'notes/empty.txt: No readable text found.',
  ]);
  expect(await ragService.query({ query: 'trams in Zürich', k: 1 })).toMatchObject({
    hits: [{ title: 'wide.txt' }],
    context: '### wide.txt\n[source: notes/wide.txt, chunk: 1]\nZürich has trams.',
    grounded: true,
  });
  // Tags are compared in lower case on both sides, so `MD` meets the `md` that came from the file
  // extension. The file about trams lacks both tags.
  const tea = await ragService.query({ query: 'trams', tags: ['tea', 'MD'] });
  expect(tea.hits.map(({ title }) => title)).toEqual(['guide.md']);
  // A tag that no document has leaves no scopes to search, hence no hits.
  expect(await ragService.query({ query: 'trams', tags: ['none'] })).toMatchObject({
    grounded: false,
    scopes: [],
  });
});

test('of similar reports, each reaches the model; what only repeats another does not', async () => {
  // The revenue repeats after seven months: reports 1 and 8 both say 0, so only the number of the
  // month sets them apart.
  const report = (month: number, revenue: number) =>
    `Monthly report ${month}\nThe revenue of the shop in Oslo was ${revenue} thousand euros, and all customers were served well in time.`;
  const files = Array.from({ length: 12 }, (_, at) => [`${at + 1}.txt`, report(at + 1, at % 7)]);
  // The copy has the words and numbers of `3.txt`, whose index 2 gives a revenue of 2.
  const workspaceDir = place({ ...Object.fromEntries(files), 'copy.txt': report(3, 2) });
  await ragService.ingest({ workspaceDir, paths: ['.'] });
  const { hits, context } = await ragService.query({ query: 'revenue of the report', k: 20 });
  // The hits still hold the copy; only the context leaves it out.
  expect(hits).toHaveLength(13);
  // Two parts after the split mean that the text stands in the context exactly once.
  for (const [, text] of files) expect(context.split(text!)).toHaveLength(2);
});

test('a folder that was dropped gives its files, and several calls number them through', async () => {
  const root = place({ 'a.txt': 'One', 'sub/b.md': 'Two', 'sub/c.png': 'x', 'dist/d.txt': 'Made' });
  // The picture is met twice: named directly it stays among the files, found in the folder it is
  // skipped. `dist` appears in neither list.
  const { files, skipped } = await filesAt([root, join(root, 'sub/c.png')]);
  expect(files.map((path) => path.slice(root.length + 1))).toEqual([
    'a.txt',
    'sub/b.md',
    'sub/c.png',
  ]);
  expect(skipped).toEqual([{ path: 'sub/c.png', reason: 'Unsupported file type.' }]);
  const titles = [];
  // Each call brings one file. Without `start` both would be called `Report 1`.
  for (const start of [0, 1]) {
    const group = files.slice(start, start + 1);
    const options = { title: 'Report {{index}}', start, total: 2 };
    const { documents } = await ragService.ingestFiles(group, options);
    titles.push(...documents.map(({ title }) => title));
  }
  expect(titles).toEqual(['Report 1', 'Report 2']);
});

test('a saved page is read as people see it, and a template as it is', async () => {
  const page =
    '<!doctype html><html><head><style>p{}</style></head><body><h2 class="x">Tea</h2><p>Brew <a href="/t">it</a>.</p></body></html>';
  // It has no `html` tag, so it is kept as plain text, placeholders included.
  const template = '<p>{{ name }}</p>';
  const workspaceDir = place({ 'page.html': page, 'template.html': template });
  const { documents } = await ragService.ingest({ workspaceDir, paths: ['.'] });
  // Cuts off the line with the source and the chunk number that stands before the text of a
  // passage.
  const texts = documents.map(
    ({ id }) => knowledgeService.get(id)?.content.split('chunk: 1]\n')[1],
  );
  expect(texts.toSorted()).toEqual(['## Tea\n\nBrew it.', template]);
});

test('a file is taken in once, and again when it changed or could not be indexed', async () => {
  const workspaceDir = place({ 'a.txt': 'One apple.' });
  const path = join(workspaceDir, 'a.txt');
  const ingest = () => ragService.ingestFiles([path], { embeddingSelection: MODEL });
  const [first] = (await ingest()).documents;
  expect(await ingest()).toMatchObject({
    documents: [],
    unchanged: [{ id: first?.id }],
    skipped: [{ reason: 'Unchanged since the previous ingest.' }],
  });

  // The file itself stays the same here, so only the failed index makes the next call read it
  // again.
  knowledgeRepo.failIndexing(first!.id, 'No model');
  expect(await ingest()).toMatchObject({ documents: [{ index: { status: 'indexed' } }] });

  writeFileSync(path, 'Two pears.');
  // Both texts have ten characters, so the size does not tell them apart. A set time makes the
  // difference certain, however fast the test runs.
  utimesSync(path, 1, 1);
  expect((await ingest()).documents).toMatchObject([{ id: first?.id }]);
  expect(knowledgeService.get(first!.id)?.content).toContain('Two pears.');
  expect(knowledgeService.count()).toBe(1);

  // A second file of the same name in another folder: a given title that differs only in case is
  // refused, while without a title the folder is put in front.
  const other = join(place({ 'more/a.txt': 'Another file of this name.' }), 'more/a.txt');
  expect(reasons(await ragService.ingestFiles([other], { title: 'A.txt' }))).toEqual([
    'a.txt: A knowledge item called “a.txt” already exists. Choose a different title.',
  ]);
  expect((await ragService.ingestFiles([other], {})).documents).toMatchObject([
    { title: 'more/a.txt' },
  ]);
});

test('the files of a workflow are known in each new folder', async () => {
  // Every call writes a new folder, so the full path differs each time. The document is still
  // recognised, with the owner given and the same path inside the workspace.
  const ingest = (text: string) =>
    ragService.ingest({
      workspaceDir: place({ 'in/a.txt': text }),
      paths: ['in'],
      title: 'Report {{ fileName }}',
      owner: 'WF1',
    });
  const [first] = (await ingest('Monday')).documents;
  expect(first?.title).toBe('Report a.txt');
  expect(await ingest('Monday')).toMatchObject({ documents: [], unchanged: [{ id: first?.id }] });
  expect(await ingest('Tuesday')).toMatchObject({ documents: [{ id: first?.id }], skipped: [] });
});

test('a large folder is taken in over several times', async () => {
  const workspaceDir = place({ '1.txt': 'One', '2.txt': 'Two', '3.txt': 'Three' });
  // `1.txt` is named twice, by the folder and by itself, yet takes only one of the two places.
  const ingest = () => ragService.ingest({ workspaceDir, paths: ['.', '1.txt'], maxFiles: 2 });
  const first = await ingest();
  expect(first.documents).toHaveLength(2);
  expect(reasons(first)).toEqual([
    '3.txt: Only 2 files are read at a time. This one and those after it are left.',
  ]);
  // Unchanged files do not use up the limit, which is how the second call gets to the third file.
  expect(await ingest()).toMatchObject({
    documents: [{ title: '3.txt' }],
    unchanged: { length: 2 },
  });
});

test('the end of a file that is too long is missed, told and tried again', async () => {
  // The line has 41 characters, so 60,000 of them make 2,460,000. Trimming the last line break
  // leaves the 2,459,999 of the message.
  const line = 'Some words of a log line without any end\n';
  const workspaceDir = place({ 'long.log': line.repeat(60_000), 'z.txt': 'No room.' });
  const ingest = () => ragService.ingest({ workspaceDir, paths: ['.'] });
  const result = await ingest();
  expect(reasons(result)).toEqual([
    'long.log: Only the first 2,000,000 of its 2,459,999 characters were taken in. Split the file to have all of it.',
    'z.txt: Ingest character budget reached.',
  ]);
  // Without a fingerprint the file does not count as unchanged, so the next call reads it again.
  expect(result.documents).toMatchObject([{ sourceFingerprint: null }]);
  const passages = knowledgeRepo.chunksForDocument(result.documents[0]!.id);
  expect(Math.max(...passages.map(({ content }) => content.length))).toBeLessThan(1600);
});

test('a file with more scans than are read is not read again', async () => {
  // Bound before the spy is set, so that it still reaches the real method. Calling
  // `workerPool.call` inside the mock would call the mock again.
  const call = workerPool.call.bind(workerPool);
  const spy = vi.spyOn(workerPool, 'call');
  onTestFinished(() => spy.mockRestore());
  // Only the `pdf` worker is replaced; indexing goes on through the real one. The four bytes of
  // the file are never parsed.
  spy.mockImplementation((worker, ...rest): Promise<never> =>
    worker === 'pdf'
      ? Object(Promise.resolve({ text: 'Chairs and tables', pages: 30, unreadScans: 12 }))
      : call(worker, ...rest),
  );
  const workspaceDir = place({ 'catalogue.pdf': '%PDF' });
  const ingest = () => ragService.ingest({ workspaceDir, paths: ['.'] });
  expect(reasons(await ingest())).toEqual([expect.stringContaining('12 of its 30 pages')]);
  // Unlike a text that was cut, this file counts as done, though the first call told what was
  // missing.
  expect(await ingest()).toMatchObject({ documents: [], unchanged: { length: 1 } });
});

test('a file that has changed keeps the title and the tags of its document', async () => {
  const root = place({ 'rules.txt': 'Old text' });
  const ingest = () => ragService.ingestFiles([join(root, 'rules.txt')], {});
  const [first] = (await ingest()).documents;
  const given = { title: 'Travel rules', tags: ['trips'] };
  // Changes the document, not the file, so the next ingest has something to preserve.
  await knowledgeService.update(first!.id, given);
  writeFileSync(join(root, 'rules.txt'), 'Another text');
  expect((await ingest()).documents).toMatchObject([{ id: first!.id, ...given }]);
  expect(await knowledgeService.get(first!.id)).toMatchObject({
    content: expect.stringContaining('Another text'),
  });
});

test('a document gets the text of another file, unless another document has it', async () => {
  const root = place({ 'a.txt': 'Old text', 'b.md': 'New text', 'c.txt': 'Third' });
  const files = ['a.txt', 'c.txt'].map((name) => join(root, name));
  const [a] = (await ragService.ingestFiles(files, { title: 'Doc', tags: ['x'] })).documents;
  expect(a?.title).toBe('Doc — a.txt');
  // `txt` gives way to `md` and the user's `x` stays. The title keeps the old file name although
  // `uri` has the new one.
  expect(await ragService.replaceDocumentFile(a!.id, join(root, 'b.md'))).toMatchObject({
    id: a?.id,
    title: 'Doc — a.txt',
    tags: ['rag', 'x', 'md'],
    uri: 'b.md',
  });
  // Finding the new words shows that the index was rebuilt before the replacement returned.
  expect(await knowledgeService.retrieve('new text', 1)).toMatchObject([{ title: 'Doc — a.txt' }]);
  await expect(ragService.replaceDocumentFile(a!.id, join(root, 'c.txt'))).rejects.toThrow(
    '“Doc — c.txt” was made from this file already.',
  );
});

test('a file that was deleted since it was chosen is told in words', async () => {
  const gone = join(place({}), 'gone.pdf');
  // The prefix is optional because `reasons` puts the path in front, while the thrown error has
  // the bare sentence.
  const sentence = /^(gone\.pdf: )?There is no such file or folder any more\./;
  const [reason] = reasons(await ragService.ingestFiles([gone], {}));
  expect(reason).toMatch(sentence);
  const { id } = await knowledgeService.add({ title: 'Kept', content: 'Text' });
  await expect(ragService.replaceDocumentFile(id, gone)).rejects.toThrow(sentence);
});
