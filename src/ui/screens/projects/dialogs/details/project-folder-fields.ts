/*
 * Lets the user choose the folder of a new project and reports its name to the parent. The path
 * and its check live in the shared `ProjectFolder`; what is kept here is the failure of the picker
 * itself.
 */
import { Component, inject, input, output, signal } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { failureText } from '../../../../services/failure-text';
import { ProjectFolder } from './project-folder';

/** Where a new project goes, and what becomes of the folder. */
@Component({
  selector: 'qx-project-folder-fields',
  imports: [FieldErrorComponent, IconComponent],
  templateUrl: './project-folder-fields.html',
  styleUrl: './project-folder-fields.css',
})
export class ProjectFolderFieldsComponent {
  protected readonly folder = inject(ProjectFolder);

  readonly showError = input(false);
  /** The name of a folder that the user chose. */
  readonly picked = output<string>();

  protected readonly pickFailure = signal('');

  protected async pickFolder(): Promise<void> {
    this.pickFailure.set('');
    try {
      const name = await this.folder.pickFolder();
      // Null means that the user chose nothing, and then the parent is not told, so the project
      // name stays as it was.
      if (name !== null) this.picked.emit(name);
    } catch (error) {
      this.pickFailure.set(failureText(error, 'No folder could be chosen.'));
    }
  }
}
