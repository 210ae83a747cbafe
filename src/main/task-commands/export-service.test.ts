import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';

import type { Task, TaskStepRecord } from '#shared/records/task';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDatabase } from '../database/database.fixture';
import { auditRepo } from '../database/repos/audit-repo';
import { taskRepo } from '../database/repos/task-repo';
import { workerPool } from '../workers/worker-pool';
import { exportService } from './export-service';
import { generateTaskReportMarkdown } from './outputs/execution-report';

const folder = useTemporaryDatabase();
const fake = createFakeDesktop();
const workspaceRoot = join(folder, 'workspace');

beforeAll(() => installDesktop(fake));
afterAll(() => installDesktop(undefined));
beforeEach(() => {
  mkdirSync(workspaceRoot, { recursive: true });
  taskRepo.create({
    id: 'TK1',
    name: 'Quarterly report: Q1/Q2',
    workflowId: 'WF1',
    status: 'COMPLETED',
    workspaceRoot,
  });
  fake.dialogs.answerSave = ({ proposedPath = '' }) => join(folder, proposedPath);
});

it('exports all of a document, however long it is, and opens it', async () => {
  await expect(exportService.exportTaskOutput('TK1', 'pdf')).rejects.toThrow(
    'This task has not produced a document to export yet.',
  );
  writeFileSync(join(workspaceRoot, 'year.md'), `${'line\n'.repeat(400_000)}the end`);
  const layOut = vi.spyOn(workerPool, 'call').mockResolvedValue({ html: '<p>' });
  const path = join(folder, 'year.pdf');
  expect(await exportService.exportTaskOutput('TK1', 'pdf')).toEqual({ path });
  expect(layOut.mock.lastCall?.[2]).toMatchObject({
    input: { content: expect.stringMatching(/the end$/), sourceFormat: 'markdown', title: 'year' },
  });
  expect(fake.system.printed).toEqual(['<p>']);
  expect(readFileSync(path, 'latin1')).toBe('%PDF-1.7');
  expect(fake.system.openedPaths).toEqual([path]);

  fake.dialogs.answerSave = () => undefined;
  expect(await exportService.exportTaskOutput('TK1', 'docx', 'auto', 'year.md')).toBeNull();
  expect(auditRepo.list().filter(({ action }) => action === 'Document Exported')).toHaveLength(1);
});

it('saves how a task ran, as text or data', async () => {
  const name = 'Quarterly_report__Q1_Q2_execution_report';
  const markdown = await exportService.exportTaskSnapshot('TK1');
  expect(markdown).toEqual({ path: join(folder, `${name}.md`) });
  const json = await exportService.exportTaskSnapshot('TK1', 'json');
  const report = JSON.parse(readFileSync(json?.path ?? '', 'utf8'));
  expect(Object.keys(report)).toEqual(['task', 'steps', 'exportedAt', 'app']);
  await expect(exportService.exportTaskSnapshot('TK2')).rejects.toThrow('Task not found');
});

it('masks secrets before it cuts a log', () => {
  const key = `-----BEGIN PRIVATE KEY-----\n${'A'.repeat(64)}\n-----END PRIVATE KEY-----`;
  const task = { id: 'TK1', name: 'T', status: 'FAILED', prompt: `use ${key}` } as Task;
  const logs = `${'x'.repeat(5000)}${key}${'y'.repeat(2960)}\`\`\``;
  const step = { order: 1, stepName: 'S', stepType: 'SHELL', status: 'FAILED', attempt: 2, logs };
  const report = generateTaskReportMarkdown(task, [step as unknown as TaskStepRecord]);
  expect(report).toContain('- **Prompt**: use [REDACTED_PRIVATE_KEY]');
  expect(report).not.toContain('**Model**');
  expect(report).not.toContain('**Started**');
  const [, log = ''] = /\n````\n(.*)\n````\n/s.exec(report) ?? [];
  expect(log).toHaveLength(3000);
  expect(log).toMatch(/^x*\[REDACTED_PRIVATE_KEY\]y+```$/);
});
