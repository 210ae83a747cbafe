/*
 * Puts together what the card's template shows of one project. The project record comes in as an
 * input, and its state is looked up by id in the shared ProjectProgress, so the card changes with
 * each refresh there. A click anywhere on the host opens the project; a control inside has to stop
 * its click from bubbling, as the build button does.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { Project } from '#shared/records/project';

import { IconComponent } from '../../../kit/icon/icon';
import { MomentPipe } from '../../../kit/time/moment';
import { BuildButtonComponent } from './build-button';
import { FolderPathComponent } from './folder-path';
import { ProjectProgress } from './project-progress';
import { ProjectRowActions } from './project-row-actions';
import { ProjectStatusComponent } from './project-status';
import { PROJECT_STATUSES } from './project-statuses';
import { SpecProgressComponent } from './spec-progress';

/** A project of the grid. All of it leads into the workspace, except for its buttons. */
@Component({
  selector: 'qx-project-card',
  imports: [
    BuildButtonComponent,
    FolderPathComponent,
    IconComponent,
    MomentPipe,
    ProjectStatusComponent,
    SpecProgressComponent,
  ],
  templateUrl: './project-card.html',
  styleUrl: './project-card.css',
  host: { '(click)': 'actions.open(project())' },
})
export class ProjectCardComponent {
  private readonly progress = inject(ProjectProgress);
  protected readonly actions = inject(ProjectRowActions);

  readonly project = input.required<Project>();

  protected readonly state = computed(() => this.progress.of(this.project().id));
  /**
   * Undefined as long as the state has not arrived, which leaves the tone empty too.
   */
  protected readonly look = computed(() => {
    const status = this.state()?.status;
    return status && PROJECT_STATUSES[status];
  });
  /** What is done needs nobody's eye. */
  protected readonly tone = computed(() => {
    // 'danger' becomes 'qx-tone-danger', while 'success' and the empty tone both give no class.
    const tone = this.look()?.tone;
    return tone && tone !== 'success' ? `qx-tone-${tone}` : '';
  });
}
