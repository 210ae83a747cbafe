import { Injectable, inject } from '@angular/core';

import { isRecord, plainText } from '#shared/workflow/json-value';

import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { download } from '../../analytics/deliver';
import { OpenWorkflow } from './open-workflow';
import { WorkflowOpening } from './workflow-opening';

/** No workflow is larger. Reading such a file would only hold up the window. */
const LARGEST_FILE = 20_000_000;

/** Brings definitions from files into the editor, and gives them out as such. */
@Injectable()
export class DefinitionFiles {
  private readonly open = inject(OpenWorkflow);
  private readonly opening = inject(WorkflowOpening);
  private readonly toasts = inject(ToastService);

  async importFile(chooser: HTMLInputElement): Promise<void> {
    const [file] = chooser.files ?? [];
    if (!file) return;
    const { visit } = this.open;
    const text = await this.read(file);
    // The same file can be chosen again.
    chooser.value = '';
    if (text === undefined || visit !== this.open.visit) return;
    let value: unknown;
    try {
      value = JSON.parse(text);
    } catch (error) {
      this.toasts.error(`Invalid JSON file: ${failureText(error, 'unknown error')}`);
      return;
    }
    await this.opening.applyDraft(value);
  }

  exportFile(): void {
    const definition = this.open.currentObject();
    if (definition === undefined) return;
    const id = isRecord(definition) ? plainText(definition['id']) : '';
    const name = id.replaceAll(/[^\w.-]/g, '-') || 'workflow';
    download(`${name}.json`, 'application/json', JSON.stringify(definition, null, 2));
  }

  private async read(file: File): Promise<string | undefined> {
    try {
      if (file.size > LARGEST_FILE) throw new Error('it is larger than 20 MB.');
      return await file.text();
    } catch (error) {
      this.toasts.error(`Failed to read file: ${failureText(error, 'unknown error')}`);
      return undefined;
    }
  }
}
