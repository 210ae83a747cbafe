/*
 * Runs the document, template and QR code steps with the worker pool replaced by a stub, so no
 * model or converter is needed. The stub records what was sent and returns one answer with the
 * fields for all the steps; the tests then check the request, the published results and the files
 * in the workspace. Most go through run(), which builds a fresh context, while the tests about
 * file names keep one context because the names belong to its run.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';

import { providerAt } from '../../../../tests/peers/model-server/provider';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskRepo } from '../../database/repos/task-repo';
import { taskStepRepo } from '../../database/repos/task-step-repo';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { workerPool } from '../../workers/worker-pool';
import { getStepHandler } from '../handlers';

/**
 * The folder of the temporary database also serves as the workspace, so written files can be read
 * back from it.
 */
const workspaceDir = useTemporaryDatabase();

/**
 * Decodes to the word "document", which is what the tests look for in a written file.
 */
const PICTURE = `data:image/png;base64,${btoa('document')}`;

/** What the model answers. */
let reply: string;
/** What was last sent to a worker. */
let sent: JsonRecord;

beforeEach(() => {
  vi.spyOn(workerPool, 'call').mockImplementation(async (_worker, _op, payload) => {
    // The request is kept so that a test can check what a step asked for. Object() returns an
    // object unchanged and satisfies the type.
    sent = Object(payload);
    return { text: reply, dataBase64: btoa('document'), picture: PICTURE, __usage: {} };
  });
});
// Puts the real worker call back, so that a later test cannot run on a leftover stub.
afterEach(() => vi.restoreAllMocks());

const table = [{ name: 'Ada', total: 1 }];

/**
 * Returns the results together with the log lines, so that a test can check both.
 */
async function run(type: StepType, inputs: JsonRecord, bag: object = {}) {
  const providers = [providerAt({ baseUrls: {} }, 'OPENAI_COMPATIBLE')];
  // The quotes in the name show whether a value is escaped for the format around it, in JSON and
  // in CSV.
  const results = { report: '# Report', table, name: 'a "b"' };
  const context = sampleContext(results, bag, { workspaceDir, providers });
  const handler = await getStepHandler(type);
  await handler.execute(sampleStep('step', type, inputs), context);
  return { ...context.bag.results, lines: context.lines };
}

it.each<[inputs: JsonRecord, path: string, sourceFormat: string, content: string]>([
  [
    { source: '{{ results.report }}', title: 'Q3 Report!' },
    'q3-report.docx',
    'markdown',
    '# Report',
  ],
  [{ source: 'Hi', outputPath: './out/Report.DOCX' }, 'out/Report.DOCX', 'markdown', 'Hi'],
  [{ source: '{{ results.table }}', outputPath: 'a' }, 'a.docx', 'json', JSON.stringify(table)],
  [
    { source: '{"a":"{{ results.name }}"}', sourceFormat: 'json', outputPath: 'b' },
    'b.docx',
    'json',
    String.raw`{"a":"a \"b\""}`,
  ],
])('exports %j', async (inputs, path, sourceFormat, content) => {
  // The target stands before the spread, so a case could replace it. It is in capitals to show
  // that case does not matter.
  const results = await run('DOCUMENT_EXPORT', { exportAs: 'DOCX', ...inputs });
  expect(results).toMatchObject({ exportedDocument: path });
  // The table arrives as JSON although its case sets no format, and the quotes of the name are
  // escaped within the JSON text.
  expect(sent.input).toMatchObject({ sourceFormat, content });
  expect(readFileSync(join(workspaceDir, path), 'utf8')).toBe('document');
});

// Both the step id and the title vary, since a name depends on who has taken it before.
it('gives the documents of a run names of their own, in any script', async () => {
  const context = sampleContext({}, {}, { workspaceDir });
  const { execute } = await getStepHandler('DOCUMENT_EXPORT');
  const written = async (id: string, title: string) => {
    const inputs = { source: 'x', exportAs: 'docx', title };
    await execute(sampleStep(id, 'DOCUMENT_EXPORT', inputs), context);
    return context.bag.results.exportedDocument;
  };
  // The letters of the title are kept in lower case; the sign and the spaces between them shrink
  // to one hyphen.
  expect(await written('a::iter0', 'Счёт № 7')).toBe('счёт-7.docx');
  // Another round of the loop is another writer, so the same title gets a number.
  expect(await written('a::iter1', 'Счёт № 7')).toBe('счёт-7-2.docx');
  // A second attempt, and another step.
  expect(await written('a::iter1', 'Счёт № 7')).toBe('счёт-7-2.docx');
  // Both earlier names belong to other ids, so this step gets the third.
  expect(await written('b', 'Счёт № 7')).toBe('счёт-7-3.docx');
});

it('leaves the documents alone that an interrupted run has written', async () => {
  const context = sampleContext({}, {}, { workspaceDir });
  // The run has to be in the database, because the names of an interrupted run are read from its
  // stored steps.
  const { id: taskId } = taskRepo.create({ ...context.task, input: null, status: 'EXECUTING' });
  const { id } = taskStepRepo.create(taskId, 'loop › a', 'DOCUMENT_EXPORT', 1);
  // The stored step stands for round a::iter0, which finished with bill.docx. No such file is on
  // the disk here, so the name can be known only from these outputs.
  taskStepRepo.update(id, {
    status: 'SUCCEEDED',
    stepInputs: '{"stepId":"a::iter0"}',
    stepOutputs: '{"exportedDocument":"bill.docx"}',
  });
  const { execute } = await getStepHandler('DOCUMENT_EXPORT');
  const inputs = { source: 'x', exportAs: 'docx', title: 'Bill' };
  // The next round finds "bill.docx" taken by another id and moves on to "bill-2.docx".
  await execute(sampleStep('a::iter1', 'DOCUMENT_EXPORT', inputs), context);
  expect(context.bag.results.exportedDocument).toBe('bill-2.docx');
});

it('makes a template the document that its file is called', async () => {
  // In CSV a value with quotes is wrapped in quotes and its own are doubled: a "b" becomes "a
  // ""b""".
  const template = 'Name,Sum\n{{ results.name }},5';
  const inputs = { template, format: 'csv', outputPath: 'bills/May.xlsx' };
  expect(await run('TEMPLATE_RENDER', inputs)).toMatchObject({
    renderedTemplate: 'Name,Sum\n"a ""b""",5',
  });
  // The .xlsx extension calls for a workbook, so the CSV is sent on as JSON data, with the file's
  // name as the title.
  expect(sent.input).toMatchObject({ title: 'May', sourceFormat: 'json' });
  expect(readFileSync(join(workspaceDir, 'bills/May.xlsx'), 'utf8')).toBe('document');
});

// The first source resolves to nothing and no template was rendered, so there is no content to
// fall back on. The other two have content, and fail on the target and on the path.
it.each<[failure: string, inputs: JsonRecord]>([
  ['requires source content', { source: '{{ results.gone }}' }],
  ['Unsupported export target: odt', { source: 'x', exportAs: 'odt' }],
  ['escapes', { source: 'x', outputPath: '../x.pdf' }],
])('an export says %j', async (failure, inputs) => {
  await expect(run('DOCUMENT_EXPORT', inputs)).rejects.toThrow(failure);
});

it('names the files of QR codes after what is in them', async () => {
  // Each setting tests a limit: the size is lowered to 2000, a margin of 0 is kept rather than
  // taken as unset, and a colour given by name gives way to the default.
  const inputs = { data: 'https://example.com', size: '5000', margin: '0', darkColor: 'red' };
  const png = await run('QR_CODE', { ...inputs, outputPath: 'codes/a.jpg' });
  expect(png).toMatchObject({ qrCode: PICTURE, qrCodePath: 'codes/a.png' });
  expect(png.lines).toContain('info: QR output extension normalized to .png.');
  // A PNG is written as decoded bytes, so the file holds "document" and not the data URL.
  expect(readFileSync(join(workspaceDir, 'codes/a.png'), 'utf8')).toBe('document');
  expect(sent).toMatchObject({ format: 'png', width: 2000, margin: 0, darkColor: '#0d1117' });
  await run('QR_CODE', { ...inputs, format: 'SVG', outputPath: 'a.SVG' });
  // An SVG is written as text, so the stub's picture string ends up in the file unchanged. The
  // extension in capitals is accepted as it is.
  expect(readFileSync(join(workspaceDir, 'a.SVG'), 'utf8')).toBe(PICTURE);
});

/**
 * The first line has a second colon, which belongs to the description; the second line has no
 * description.
 */
const categories = 'Invoice: bills: to pay\nreport';

it('sorts a text into one of the categories', async () => {
  // The reply is fenced, spells the key in capitals and gives a confidence above 1 as text, and
  // all three must be put right.
  reply = '```json\n{"category":"INVOICE","confidence":"1.7","reason":"It asks for money."}\n```';
  const source = 'x'.repeat(60_000);
  // No source is set, so the text comes from the prompt of the run.
  const results = await run('DOCUMENT_CLASSIFY', { categories }, { prompt: source });
  expect(results).toMatchObject({
    documentClass: { category: 'Invoice', confidence: 1, reason: 'It asks for money.' },
    documentClassCategory: 'Invoice',
  });
  const asked = JSON.stringify(sent);
  // In the JSON of the request a line break is a backslash and an n, hence the raw strings.
  expect(asked).toContain(String.raw`- Invoice: bills: to pay\n- report: report\n\nDocument:\nxx`);
  expect(asked).toContain(String.raw`x\n...[truncated]`);
  expect(results.lines).toContain(
    'warn: The agent reads only the first 50,000 of 60,000 characters.',
  );

  // Without JSON there is no category, and the error names the ones that are allowed.
  reply = 'It is an invoice.';
  await expect(run('DOCUMENT_CLASSIFY', { categories, source: 'Pay!' })).rejects.toThrow(
    'unsupported category "(empty)". Expected one of: Invoice, report.',
  );
});

it('compares two texts line by line, however long they are', async () => {
  const lines = Array.from({ length: 3000 }, (_, index) => `line ${index}`);
  // The second text has other line ends, an indented first line and all lines twice. None of that
  // counts as a change; just the two "new" lines do.
  const [before, after] = [lines.join('\n'), `  ${lines.join('\r\n')}\nnew\n`.repeat(2)];
  const results = await run('DOCUMENT_COMPARE', { before, after });
  expect(results).toMatchObject({
    documentDiff: { added: ['new', 'new'], removed: [], changed: 2 },
    documentDiffSummary: '2 added line(s), 0 removed line(s).',
  });
  // With no second text all 3000 lines count as removed, but 100 of them are listed.
  const all = await run('DOCUMENT_COMPARE', { before });
  expect(all).toMatchObject({ documentDiff: { changed: 3000, removed: { length: 100 } } });
});
