/*
 * Moves workflow definitions between files and the open editor. An import reads the chosen file,
 * parses it and hands the value to the opening service as a draft; failures to read or parse end
 * in a toast. An export goes the other way, from the current object to a saved file.
 */
import { Injectable, inject } from '@angular/core';

import { failureText } from '../../../services/failure-text';
import { FileExports } from '../../../services/file-exports';
import { ToastService } from '../../../services/toast';
import { parseWorkflowFile, takeFileText, workflowFile } from '../workflow-file';
import { OpenWorkflow } from './open-workflow';
import { WorkflowOpening } from './workflow-opening';

/** Brings definitions from files into the editor, and gives them out as such. */
@Injectable()
export class DefinitionFiles {
  private readonly open = inject(OpenWorkflow);
  private readonly opening = inject(WorkflowOpening);
  private readonly toasts = inject(ToastService);
  private readonly files = inject(FileExports);

  async importFile(chooser: HTMLInputElement): Promise<void> {
    // Remembered before the wait, because another workflow may be opened while the file is being
    // read.
    const { visit } = this.open;
    let text: string | undefined;
    try {
      text = await takeFileText(chooser);
    } catch (error) {
      this.toasts.error(`Failed to read file: ${failureText(error, 'unknown error')}`);
    }
    // Also ends the import after a failed read, which has already been reported. Nothing is
    // awaited between this check and the draft being applied, so the visit cannot change in
    // between.
    if (text === undefined || visit !== this.open.visit) return;
    let value: unknown;
    try {
      value = parseWorkflowFile(text);
    } catch (error) {
      this.toasts.error(`Invalid JSON file: ${failureText(error, 'unknown error')}`);
      return;
    }
    await this.opening.applyDraft(value);
  }

  exportFile(): void {
    const definition = this.open.currentObject();
    if (definition !== undefined) void this.files.save(...workflowFile(definition));
  }
}
