import { mkdirSync, mkdtempSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { beforeEach, expect, it } from 'vitest';

import type { TaskOutputFormat } from '#shared/records/task';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskRepo } from '../../database/repos/task-repo';
import { taskService } from '../task-service';
import { sanitizePersistedSnapshot } from './step-views';

const folder = useTemporaryDatabase();

let workspaceRoot = '';
beforeEach(() => {
  workspaceRoot = mkdtempSync(join(folder, 'workspace-'));
  taskRepo.create({
    id: 'TK1',
    name: 'Report',
    workflowId: 'WF1',
    status: 'COMPLETED',
    workspaceRoot,
  });
});

/** Files of one line each, every one a minute later than the one before. */
function write(...names: string[]): void {
  for (const [minute, name] of names.entries()) {
    const path = join(workspaceRoot, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, name);
    utimesSync(path, minute * 60, minute * 60);
  }
}

const paths = async (format?: TaskOutputFormat) =>
  (await taskService.outputs('TK1', format)).map(({ path }) => path);

it('offers the documents of a run, the wanted format first and the latest before older ones', async () => {
  write(
    'old.md',
    'report.md',
    'data.JSON',
    'attachments/index.html',
    'app.ts',
    'repo/README.md',
    '.git/notes.md',
    '1/2/3/4/5/deep.txt',
    '1/2/3/4/5/6/deeper.txt',
  );
  const markdown = ['report.md', 'old.md'];
  const all = ['attachments/index.html', ...markdown, 'data.JSON', '1/2/3/4/5/deep.txt'];
  expect(await paths()).toEqual(all);
  expect((await paths('markdown')).slice(0, 3)).toEqual([...markdown, 'attachments/index.html']);
  expect(await taskService.output('TK1', 'json')).toEqual({
    path: 'data.JSON',
    content: 'data.JSON',
    format: 'json',
  });
});

it('offers the answer of a run that wrote no document', async () => {
  write('index.html');
  expect(await taskService.output('TK1', 'json')).toBeNull();
  taskRepo.update('TK1', { reply: ' Done. ' });
  const answer = { path: 'Result', content: 'Done.', format: 'markdown' };
  expect(await taskService.output('TK1', 'json')).toEqual(answer);
  expect(await taskService.outputByPath('TK1', 'Result')).toEqual(answer);
  taskRepo.update('TK1', { workspaceRoot: join(folder, 'none') });
  expect(await taskService.outputs('TK1')).toEqual([answer]);
});

it('takes no file that the user has sent for a result, unless the run has changed it', async () => {
  write('attachments/letter.pdf.txt', 'attachments/notes.md');
  taskRepo.update('TK1', { reply: 'Both are fine.', startedAt: new Date(60_000).toISOString() });
  expect(await paths()).toEqual(['Result']);
  taskRepo.update('TK1', { startedAt: new Date(30_000).toISOString() });
  expect(await paths()).toEqual(['attachments/notes.md']);
});

it('reads nothing outside of the workspace', async () => {
  const outside = mkdtempSync(join(folder, 'outside-'));
  writeFileSync(join(outside, 'secret.md'), 'secret');
  symlinkSync(join(outside, 'secret.md'), join(workspaceRoot, 'link.md'));
  symlinkSync(outside, join(workspaceRoot, 'folder'));
  expect(await paths()).toEqual([]);
  for (const path of ['link.md', 'folder/secret.md', join(outside, 'secret.md'), '.', 'none.md']) {
    expect(await taskService.outputByPath('TK1', path)).toBeNull();
  }
  write('notes.log');
  expect(await taskService.outputByPath('TK1', 'notes.log')).toMatchObject({ format: 'text' });
});

it('cuts a long document between two characters', async () => {
  writeFileSync(join(workspaceRoot, 'long.md'), `x${'é'.repeat(1_000_000)}`);
  const document = await taskService.output('TK1');
  expect(document?.content).toBe(
    `x${'é'.repeat(499_999)}\n\n… (truncated — file exceeds the 1MB preview limit)`,
  );
});

const redact = (text: string) => text.replaceAll('hunter2', '[redacted]');
const cut = JSON.stringify({ text: `${'x'.repeat(4000)}… [truncated 5 chars]` });

it.each([
  [null, null],
  [cut, cut],
  ['{"a":"hunter2"}', '{"a":"[redacted]"}'],
  ['["hunter2"]', '{"value":"[\\"[redacted]\\"]"}'],
  ['"hunter2"', '{"value":"[redacted]"}'],
  [`hunter2${'x'.repeat(5000)}`, `{"value":"[redacted]${'x'.repeat(3990)}"}`],
])('shows a stored snapshot %.20s without secrets', (stored, shown) => {
  expect(sanitizePersistedSnapshot(stored, redact)).toBe(shown);
});

it('keeps the chat of a task', () => {
  expect(taskService.vibeSave('TK1', 'user', 'x'.repeat(9000)).content).toHaveLength(8000);
  taskService.vibeSave('TK1', 'assistant', 'Done.');
  expect(taskService.vibeHistory('TK1')).toMatchObject([{ role: 'user' }, { role: 'assistant' }]);
  taskService.vibeClear('TK1');
  expect(taskService.vibeHistory('TK1')).toEqual([]);
});
