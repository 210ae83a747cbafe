/*
 * Follows attachments from the database to the workspace against temporary folders, with the
 * worker pool and the AI gateway mocked where a test needs them. A file is first prepared, which
 * adds its text, then written under `attachments/`, and the list of saved entries is then joined
 * with the prepared files to tell a model or a run where each one lies. Other tests pin the size
 * limit, how a summary shares its room among files, and how images get descriptions. They share a
 * database folder and a `workspace` variable that is renewed before each test.
 */
import { execSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, it, vi } from 'vitest';

import { ATTACHMENT_LIMITS, type AttachmentKind } from '#shared/records/attachment';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskAttachmentRepo } from '../../database/repos/task-attachment-repo';
import { taskRepo } from '../../database/repos/task-repo';
import * as gateway from '../../providers/gateway/ai-gateway';
import { providerService } from '../../providers/provider-service';
import { workerPool } from '../../workers/worker-pool';
import { validateAttachments } from './attachment-limits';
import { renderAttachmentSummary, shortenedFiles } from './attachment-summary';
import { describeImageAttachments } from './describe-images';
import { preparePromptAttachment } from './extract-text';
import { materializeAttachments } from './materialize-attachments';
import {
  buildTriggerAttachments,
  describeMaterializedAttachments,
  prepareTaskAttachments,
} from './task-attachments';

const folder = useTemporaryDatabase();

const dataBase64 = Buffer.from('bytes').toString('base64');
/**
 * The stated size is 2048 although the content is only the five bytes of "bytes". Summaries print
 * the stated size, hence the "2.0 KB" expected further down.
 */
const file = (name: string, kind: AttachmentKind = 'file') => ({
  name,
  kind,
  mimeType: 'application/octet-stream',
  size: 2048,
  dataBase64,
});

let workspace = '';
beforeEach(() => {
  // Spies on shared objects such as `workerPool` and `providerService` would otherwise carry their
  // fake answers into the next test.
  vi.restoreAllMocks();
  workspace = mkdtempSync(join(folder, 'workspace-'));
});

it('takes a file of exactly as much as it may have', () => {
  // The limit itself is still allowed, so a check that used "at least" in place of "more than"
  // would fail here.
  const whole = Buffer.alloc(ATTACHMENT_LIMITS.each);
  const large = { ...file('a.bin'), size: whole.length, dataBase64: whole.toString('base64') };
  expect(() => validateAttachments([large])).not.toThrow();
});

it('gives every file a name of its own, on systems that ignore letter case too', async () => {
  // Each name meets a different rule. "docs/Report.PDF" loses its folder and then equals
  // "report.pdf" but for case, so it gets "-2". "report.pdf.txt" would take the place kept for the
  // text of "report.pdf". ".." has nothing but dots and becomes "attachment". "報告.pdf" shrinks to
  // "_.pdf", then ".pdf", and is given the stem "attachment", while ".env" began with a dot and
  // keeps its name.
  const names = [
    'report.pdf',
    'docs/Report.PDF',
    'archive.tar.gz',
    'archive.tar.gz',
    'My résumé (final).docx',
    '..',
    'report.pdf.txt',
    '報告.pdf',
    'отчёт.pdf',
    '.env',
  ];
  const saved = await materializeAttachments(
    workspace,
    names.map((name) => file(name)),
  );
  expect(saved.map(({ filePath }) => filePath.replace('attachments/', ''))).toEqual([
    'report.pdf',
    'Report-2.PDF',
    'archive.tar.gz',
    'archive.tar-2.gz',
    'My_r_sum_final_.docx',
    'attachment',
    'report.pdf-2.txt',
    'attachment.pdf',
    'attachment-2.pdf',
    '.env',
  ]);
  // As many files as names means that none overwrote another. No texts lie beside them, because
  // the kind "file" never gets one.
  expect(readdirSync(join(workspace, 'attachments'))).toHaveLength(names.length);
});

it('keeps attachments out of what the user commits', async () => {
  const git = (command: string) =>
    execSync(`git ${command}`, { cwd: workspace, encoding: 'utf8' }).trim();
  git('init -q');
  // The workspace lies two folders below the repository root, and its brackets mean a character
  // class in an ignore rule. The rule must therefore carry the path from the root, with the
  // brackets escaped.
  const app = join(workspace, 'apps/[a] b');
  mkdirSync(app, { recursive: true });
  // Every call starts with no names taken, so the second "salaries.csv" lands on the same path as
  // the first and asks for a rule that is already there.
  for (const name of ['salaries.csv', 'salaries.csv', 'more.csv']) {
    await materializeAttachments(app, [file(name)]);
  }
  // Rules name single files and not the whole folder, so a file that the project itself keeps in
  // `attachments` stays visible to git.
  writeFileSync(join(app, 'attachments/of-the-project.csv'), '');
  expect(git('ls-files --others --exclude-standard')).toBe(
    'apps/[a] b/attachments/of-the-project.csv',
  );
  const rules = readFileSync(join(workspace, '.git/info/exclude'), 'utf8');
  // The pattern ends at ".csv", which leaves out the second rule, the one for "salaries.csv.txt".
  expect(rules.match(/salaries\.csv$/gm)).toHaveLength(1);
});

it('writes no attachment out of the workspace', async () => {
  const outside = mkdtempSync(join(folder, 'outside-'));
  symlinkSync(outside, join(workspace, 'attachments'));
  // The folder is checked before the loop that leaves out single failing files, so a linked folder
  // rejects the whole call and nothing is written behind the link.
  await expect(materializeAttachments(workspace, [file('a')])).rejects.toThrow('symlink');
  expect(readdirSync(outside)).toEqual([]);
});

it('reads the documents of a task for its prompt, and says why when it cannot', async () => {
  vi.spyOn(workerPool, 'call').mockImplementation(async (_worker, operation) => {
    // A blank answer is trimmed to nothing, and the note about a PDF without selectable text takes
    // its place.
    if (operation === 'pdf:extractFromBase64') return { text: ' ' };
    if (operation === 'document:extractXlsxFromBase64') throw new Error('Damaged.');
    return { text: ' Dear Ann ' };
  });
  taskRepo.create({ id: 'TK1', name: 'Letter', workflowId: 'WF1', status: 'CREATED' });
  for (const attachment of [
    file('scan.pdf', 'pdf'),
    file('letter.docx', 'document'),
    file('sum.xlsx', 'spreadsheet'),
    file('old.XLS', 'spreadsheet'),
    file('photo.png', 'image'),
  ]) {
    taskAttachmentRepo.create('TK1', attachment);
  }
  const { attachments, summary, image } = await prepareTaskAttachments('TK1');
  expect(attachments.map(({ extractedText }) => extractedText)).toEqual([
    expect.stringMatching(/^\[This PDF has no selectable text/),
    'Dear Ann',
    'Spreadsheet extraction failed: Damaged.',
    expect.stringMatching(/^Legacy \.xls/),
    undefined,
  ]);
  expect(image).toBe('photo.png');
  expect(summary).toContain('Attachment: letter.docx\nType: application/octet-stream');
  expect(summary).toContain('Size: 2.0 KB\nExtracted content:\nDear Ann\n\nAttachment: sum.xlsx');

  const saved = await materializeAttachments(workspace, attachments);
  expect(readFileSync(join(workspace, 'attachments/letter.docx.txt'), 'utf8')).toBe('Dear Ann');
  // The note for a scanned PDF belongs in the prompt but is no content of the file, so no text is
  // written beside it and its `textPath` below is null.
  expect(existsSync(join(workspace, 'attachments/scan.pdf.txt'))).toBe(false);
  expect(describeMaterializedAttachments(attachments, saved).split('\n')[1]).toBe(
    'letter.docx (document, 2.0 KB) -> attachments/letter.docx; text: attachments/letter.docx.txt',
  );
  expect(buildTriggerAttachments(attachments, saved)[0]).toMatchObject({
    path: 'attachments/scan.pdf',
    textPath: null,
  });
});

it('reads texts that came as bytes', async () => {
  const inBase64 = (text: string) => ({ dataBase64: Buffer.from(text).toString('base64') });
  const notes = await preparePromptAttachment({
    ...file('notes.txt', 'document'),
    ...inBase64('é'.repeat(200_000)),
  });
  expect(notes.textContent).toHaveLength(200_000);
  const table = { ...file('table.csv', 'text'), textContent: 'a,b\n'.repeat(60_000) };
  const [record] = buildTriggerAttachments(
    [table],
    [{ name: table.name, sourceIndex: 0, filePath: 'attachments/table.csv' }],
  );
  // Without an extracted text the record falls back to the text content, here 240,000 characters,
  // and passes it on uncut.
  expect(record?.extractedText).toBe(table.textContent);
  const code = { ...file('Dockerfile'), ...inBase64('FROM node') };
  expect(await preparePromptAttachment(code)).toMatchObject({ textContent: 'FROM node' });
  const binary = { ...file('data.csv', 'text'), ...inBase64('\0\x01\x02') };
  // Bytes in which no text encoding is found leave the attachment as it was, even when its kind
  // says "text".
  expect(await preparePromptAttachment(binary)).toEqual(binary);
});

it('gives a long file the room that others leave in a summary, and names what is cut', () => {
  // The closing "END" survives only if the text was not cut, so counting "xEND" counts the whole
  // files.
  const text = (name: string, length: number) => ({
    ...file(name, 'text'),
    textContent: `${'x'.repeat(length - 3)}END`,
  });
  const files = [text('minutes.txt', 40_000), text('note.txt', 3000)];
  expect(renderAttachmentSummary(files).match(/xEND/g)).toHaveLength(2);
  // With 30,000 characters more, the two long files no longer fit whole, while the short note
  // still does.
  expect(shortenedFiles([...files, text('long.txt', 30_000)])).toEqual(['minutes.txt', 'long.txt']);
});

it('says something of every file, and counts those for which no room is left', () => {
  const long = { ...file('a.txt', 'text'), textContent: 'x'.repeat(5000) };
  const summary = renderAttachmentSummary(Array(20).fill(long));
  // Twenty files of 5000 characters hold 100,000, about twice what the summary may have, yet each
  // must still show at least 1000 before its cut mark.
  expect(summary.length).toBeLessThan(48_200);
  expect(summary.match(/x{1000}\n\.\.\.\[truncated\]/g)).toHaveLength(20);
  expect(shortenedFiles(Array(20).fill(long))).toHaveLength(20);
  expect(renderAttachmentSummary(Array(1000).fill(long))).toMatch(
    /\n\n\.\.\. \d+ more attachments omitted \(summary size limit reached\)\.$/,
  );
});

it('has images described for a model that cannot see them', async () => {
  const images = Array.from({ length: 8 }, (_, index) => file(`${index}.png`, 'image'));
  const saved = await materializeAttachments(workspace, images);
  const describe = () =>
    describeImageAttachments(workspace, images, saved, { taskId: 'TK1', instruction: 'Fix it' });
  const chain = vi.spyOn(providerService, 'resolveFailoverChain').mockReturnValue([]);
  // With no provider to ask, all eight images count as skipped and the call still resolves.
  expect(await describe()).toMatchObject({ described: 0, skipped: 8, model: null });

  chain.mockReturnValue([
    {
      id: 'PV1',
      providerName: 'OPENAI',
      models: ['gpt-3.5', 'gpt-4o'],
      modelClassifications: {},
    } as never,
  ]);
  const chat = vi.fn(async (_messages: unknown, _images: unknown) => ' A red button. ');
  const createGateway = vi.spyOn(gateway, 'createAiGateway');
  createGateway.mockReturnValue({ chat } as never);
  // Six of the eight images are described and the other two are counted as skipped. Of the two
  // models offered, "gpt-4o" is the one chosen.
  expect(await describe()).toEqual({ described: 6, skipped: 2, reason: null, model: 'gpt-4o' });
  expect(createGateway.mock.lastCall?.[0]).toMatchObject([{ model: 'gpt-4o' }]);
  expect(chat).toHaveBeenCalledTimes(6);
  // Describing an image also changes the saved entry, so later steps find the description through
  // the same `textPath` as any extracted text.
  expect(saved[0]?.textPath).toBe('attachments/0.png.txt');
  expect(readFileSync(join(workspace, 'attachments/0.png.txt'), 'utf8')).toBe(
    '# Description of 0.png\nProduced by gpt-4o because the coding model cannot view images.\nThe image itself is at attachments/0.png.\n\nA red button.\n',
  );
});
