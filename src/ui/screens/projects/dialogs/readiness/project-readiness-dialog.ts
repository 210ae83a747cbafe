/*
 * Frames the readiness panel in a dialog and turns the user's way out into its result: a build
 * from the footer, a spec to open from the panel, or nothing from Cancel and the close button. The
 * component provides its own ProjectReadinessModel and starts the check as it is created. The
 * build button then follows the signals of that model.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import type { ReadinessDecision, ReadinessDialogData } from '../project-dialogs';
import { ProjectReadinessModel } from './project-readiness-model';
import { ProjectReadinessPanelComponent } from './project-readiness-panel';

/** Shows why a project is not ready, until the user has settled it and builds. */
@Component({
  selector: 'qx-project-readiness-dialog',
  imports: [IconButtonComponent, IconComponent, ProjectReadinessPanelComponent],
  providers: [ProjectReadinessModel],
  host: { class: 'qx-dialog' },
  template: `
    <header class="qx-dialog-header">
      <qx-icon name="shield" [size]="20" />
      <div>
        <h2>Before building {{ data.projectName }}</h2>
        <p>Some specs are not ready to build. Repair or waive each blocker, then build.</p>
      </div>
      <button qxIconButton="x" label="Close" (click)="dialog.close()"></button>
    </header>
    <div class="qx-dialog-body">
      <qx-project-readiness-panel (openSpec)="dialog.close({ kind: 'openSpec', specId: $event })" />
    </div>
    <footer class="qx-dialog-footer">
      <button type="button" class="qx-button qx-button-ghost" (click)="dialog.close()">
        Cancel
      </button>
      <button
        type="button"
        class="qx-button qx-button-primary"
        [disabled]="!canBuild()"
        (click)="dialog.close({ kind: 'build' })"
      >
        <qx-icon name="play" [size]="14" />Continue to build
      </button>
    </footer>
  `,
  styles: `
    :host {
      width: min(52rem, calc(100vw - 2rem));
      height: 46rem;
    }

    .qx-dialog-body {
      scrollbar-gutter: stable;
    }
  `,
})
export class ProjectReadinessDialogComponent {
  protected readonly data = inject<ReadinessDialogData>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<ReadinessDecision>>(DialogRef);
  /**
   * Comes from this component's own providers, so state such as waiver drafts starts afresh with
   * each dialog, and components in the template can inject the same instance.
   */
  private readonly model = inject(ProjectReadinessModel);

  /** A repair still writes into the specs. */
  protected readonly canBuild = computed(
    () => this.model.contract()?.ready === true && this.model.fixing() === null,
  );

  constructor() {
    // Not awaited, as a constructor can't wait. A failed check lands in the model's error signal
    // instead of rejecting this promise, and canBuild is false for as long as there is no
    // contract.
    void this.model.open(this.data.projectId);
  }
}
