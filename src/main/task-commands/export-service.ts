import { basename } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import type { TaskOutputFormat } from '#shared/records/task';

import { desktop, type SaveDialogOptions } from '../../desktop/desktop';
import { recordAudit } from '../audit/audit';
import { dialogParent } from '../core/dialog-parent';
import { EXPORT_EXTENSION, exportDocument, type ExportTarget } from '../documents/export-document';
import { generateTaskReportJson, generateTaskReportMarkdown } from './outputs/execution-report';
import { taskService } from './task-service';

type Saved = { readonly path: string } | null;

const REPORTS = {
  markdown: {
    title: 'Export Execution Report (Markdown)',
    filter: { name: 'Markdown Report', extensions: ['md'] },
    generate: generateTaskReportMarkdown,
  },
  json: {
    title: 'Export Execution Snapshot (JSON)',
    filter: { name: 'JSON Snapshot', extensions: ['json'] },
    generate: generateTaskReportJson,
  },
};

/** Saves what a task produced, and how it ran, where the user wants it. Null when they cancel. */
export const exportService = {
  async exportTaskOutput(
    taskId: string,
    target: ExportTarget,
    previewFormat: TaskOutputFormat = 'auto',
    outputPath?: string,
  ): Promise<Saved> {
    const output =
      outputPath === undefined
        ? await taskService.output(taskId, previewFormat)
        : await taskService.outputByPath(taskId, outputPath);
    if (!output) throw new Error('This task has not produced a document to export yet.');
    const title = basename(output.path).replace(/\.[^.]*$/, '') || 'document';
    const extension = EXPORT_EXTENSION[target];
    const path = await askForPath({
      title: 'Export document',
      proposedPath: title + extension,
      filters: [{ name: target.toUpperCase(), extensions: [extension.slice(1)] }],
    });
    if (!path) return null;
    const content = await taskService.wholeContent(taskId, output);
    await replaceFile(
      path,
      await exportDocument({ content, sourceFormat: output.format, title }, target),
    );
    recordAudit({ action: 'Document Exported', newValue: { taskId, target } });
    // Not every machine has a program for it. The file is there all the same.
    desktop()
      .system.openPath(path)
      .catch(() => {});
    return { path };
  },

  async exportTaskSnapshot(taskId: string, format: string = 'markdown'): Promise<Saved> {
    const task = taskService.get(taskId);
    if (!task) throw new Error('Task not found');
    const { title, filter, generate } = REPORTS[format === 'markdown' ? 'markdown' : 'json'];
    const report = generate(task, taskService.steps(taskId));
    const name = `${task.name.replace(/[^\w-]/g, '_')}_execution_report`;
    const filePath = await askForPath({
      title,
      proposedPath: `${name}.${filter.extensions[0]}`,
      filters: [filter],
    });
    if (!filePath) return null;
    await replaceFile(filePath, report);
    recordAudit({ action: 'Task Snapshot Exported', newValue: { taskId, format, filePath } });
    return { path: filePath };
  },
};

const askForPath = (options: SaveDialogOptions) => desktop().dialogs.save(options, dialogParent());
