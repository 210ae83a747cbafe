import { Component, effect, inject, input, untracked } from '@angular/core';
import { Router } from '@angular/router';

import { PageStateComponent } from '../../../kit/page/page-state';
import { ProjectActionsService } from '../actions/project-actions';

/** Leads from the address of a project into its workspace, and leaves no trace in the history. */
@Component({
  selector: 'qx-project-open',
  imports: [PageStateComponent],
  template: `<qx-page-state
    kind="loading"
    title="Opening project"
    message="Opening the project in the IDE…"
  />`,
  styles: `
    :host {
      display: grid;
      flex: 1 1 0;
      place-items: center;
    }
  `,
})
export default class ProjectOpenComponent {
  private readonly actions = inject(ProjectActionsService);
  private readonly router = inject(Router);

  /** Of the project. */
  readonly id = input<string>();

  constructor() {
    effect(() => {
      const id = this.id();
      untracked(() => void this.open(id));
    });
  }

  private async open(id: string | undefined): Promise<void> {
    const isOpen = !!id && (await this.actions.openIde({ id }, { replaceUrl: true }));
    // Meanwhile the address may name another project, or the user may have gone elsewhere.
    if (isOpen || id !== this.id()) return;
    await this.router.navigateByUrl('/projects', { replaceUrl: true });
  }
}
