import { Component, input, output } from '@angular/core';

/** The build of the project that the workspace belongs to. */
@Component({ selector: 'qx-project-build-panel', template: '' })
export class ProjectBuildStripComponent {
  readonly projectId = input.required<string>();
  readonly taskId = input.required<string>();
  /** Fills the column in which it stands. */
  readonly expanded = input(false);
  readonly vibeBusy = input(false);

  /** The build fills the column, and the chat rests. */
  readonly buildingChange = output<boolean>();
  /** A build works on the files, shown large or not: no prompt may be sent meanwhile. */
  readonly buildActiveChange = output<boolean>();
  readonly stopVibe = output();
  readonly openFile = output<string>();
}
