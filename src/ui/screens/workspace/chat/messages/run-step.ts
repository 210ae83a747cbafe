/*
 * Shows one event of a run as a row with an icon, a plain title, its object and the time, all
 * computed from the event. An edit whose detail names a file gets a button that sends out the
 * change. For other events the detail stands as text, set as code where it is a command.
 */
import { Component, computed, input, output } from '@angular/core';

import type { TaskRefineEvent } from '#shared/records/chat-coding';

import { IconComponent } from '../../../../kit/icon/icon';
import { momentText } from '../../../../kit/time/moment-text';
import { baseName } from '../../base-name';
import { type FileChange, fileChangeOf } from './file-change';
import { hasFailed, iconOf, titleOf } from './run-steps';

/** One thing that the agent did, with what it did it to. */
@Component({
  selector: 'qx-run-step',
  imports: [IconComponent],
  host: { '[class]': 'event().kind', '[class.failed]': 'failed()' },
  template: `
    <span class="mark">
      @if (icon(); as icon) {
        <qx-icon [name]="icon" [size]="13" />
      }
    </span>
    <div class="what">
      <span class="title">{{ title() }}</span>
      @if (file(); as file) {
        <button type="button" [title]="'Open diff for ' + file.path" (click)="openFile.emit(file)">
          {{ nameOf(file.path) }}
        </button>
      } @else if (detail(); as detail) {
        @if (event().kind === 'command') {
          <code>{{ detail }}</code>
        } @else {
          <span class="detail">{{ detail }}</span>
        }
      }
    </div>
    @if (time(); as time) {
      <time>{{ time }}</time>
    }
  `,
  styleUrl: './run-step.css',
})
export class RunStepComponent {
  readonly event = input.required<TaskRefineEvent>();
  readonly openFile = output<FileChange>();

  protected readonly nameOf = baseName;
  protected readonly icon = computed(() => iconOf(this.event()));
  protected readonly title = computed(() => titleOf(this.event()));
  protected readonly failed = computed(() => hasFailed(this.event()));
  /**
   * Without a list from git, the title alone decides: "Changed file" gives Changed here, even for
   * a file that git lists as added. Events that are no edit, and edits of directories, give
   * undefined, and the row falls back to the detail.
   */
  protected readonly file = computed(() => fileChangeOf(this.event(), []));
  protected readonly detail = computed(() => {
    const { kind, detail } = this.event();
    // With null the template draws no detail, so a thought shows its title only.
    return kind === 'thought' ? null : detail;
  });
  /** Runs of earlier days have lost theirs. */
  protected readonly time = computed(() => momentText(this.event().at, 'seconds'));
}
