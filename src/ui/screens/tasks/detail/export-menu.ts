/*
 * Offers a menu of document formats and hands the chosen one, with the task and the path of the
 * text, to the task commands.
 */
import { Component, inject, input } from '@angular/core';

import { ActionMenuComponent } from '../../../kit/menu/action-menu';
import { type DocumentTarget, TaskCommands } from './task-commands';

/**
 * Serves twice: as the items of the menu, and in save as the list of ids that are accepted.
 */
const TARGETS: readonly { readonly id: DocumentTarget; readonly label: string }[] = [
  { id: 'pdf', label: 'PDF' },
  { id: 'docx', label: 'Word' },
  { id: 'xlsx', label: 'Excel' },
  { id: 'pptx', label: 'PowerPoint' },
];

/** Saves a text that a task made as a document for offices. */
@Component({
  selector: 'qx-export-menu',
  imports: [ActionMenuComponent],
  template: `
    <qx-action-menu icon="download" [label]="label()" [items]="targets" (select)="save($event)" />
  `,
})
export class ExportMenuComponent {
  readonly taskId = input.required<string>();
  readonly path = input.required<string>();
  readonly label = input.required<string>();

  private readonly commands = inject(TaskCommands);
  protected readonly targets = TARGETS;

  protected save(id: string): void {
    // The handler takes a plain string. Finding it in the list narrows it to a DocumentTarget
    // without a cast, and an id that is not listed does nothing.
    const target = TARGETS.find((target) => target.id === id);
    if (target) void this.commands.exportDocument(this.taskId(), this.path(), target.id);
  }
}
