import {
  Component,
  booleanAttribute,
  computed,
  inject,
  input,
  linkedSignal,
  output,
} from '@angular/core';

import type { FormValues } from '#shared/forms/form-values';
import type { FormLayout } from '#shared/records/app';
import { recordOf } from '#shared/workflow/json-value';

import { FileIconComponent } from '../../../kit/icon/file-icon';
import { IconComponent } from '../../../kit/icon/icon';
import { SkeletonComponent } from '../../../kit/page/skeleton';
import { PageStateComponent } from '../../../kit/page/page-state';
import { ResultPreviewComponent } from '../../../kit/result/result-preview';
import { SelectComponent } from '../../../kit/select/select';
import { CopyButtonComponent } from '../../../kit/small/copy-button';
import { momentText } from '../../../kit/time/moment-text';
import { AppRunSessionService } from '../../../services/app-run-session';
import { ExportMenuComponent } from '../../tasks/detail/export-menu';
import { TaskCommands } from '../../tasks/detail/task-commands';

/** What a run of an app has made: one document, or one of several. */
@Component({
  selector: 'qx-run-result',
  imports: [
    CopyButtonComponent,
    ExportMenuComponent,
    FileIconComponent,
    IconComponent,
    PageStateComponent,
    ResultPreviewComponent,
    SelectComponent,
    SkeletonComponent,
  ],
  providers: [TaskCommands],
  templateUrl: './run-result.html',
  styleUrl: './run-result.css',
})
export class RunResultComponent {
  protected readonly session = inject(AppRunSessionService);
  protected readonly commands = inject(TaskCommands);

  /** What the form says about the place of the result. */
  readonly panel = input<FormLayout['resultPanel']>();
  /** The web addresses that the user has typed for a run with these values. */
  readonly typedFor = input<(values: FormValues) => readonly string[]>(() => []);
  /** Earlier results can be seen again. */
  readonly hasHistory = input(false, { transform: booleanAttribute });
  /** The id of the task that the user wants to see. */
  readonly openTask = output<string>();

  protected readonly result = this.session.result;
  private readonly documents = computed(() => this.result()?.documents ?? []);
  protected readonly path = linkedSignal(() => this.documents()[0]?.path ?? '');
  protected readonly document = computed(() =>
    this.documents().find(({ path }) => path === this.path()),
  );
  protected readonly typed = computed(() =>
    this.typedFor()(recordOf(this.result()?.run.input?.['values'])),
  );
  protected readonly files = computed(() =>
    this.documents().map(({ path }) => ({ value: path, label: path })),
  );
  protected readonly runs = computed(() =>
    this.session
      .runs()
      .filter(({ status }) => status === 'COMPLETED')
      .map(({ id, completedAt, createdAt }) => ({
        value: id,
        label: momentText(completedAt ?? createdAt),
      })),
  );
  protected readonly hasChoice = computed(() => this.hasHistory() && this.runs().length > 1);
  /** When the run was that has made the result, if a later one has failed. */
  protected readonly earlier = computed(() => {
    const run = this.result()?.run;
    const isLatest = run?.id === this.session.latest()?.id;
    if (!run || isLatest || this.session.isRunning() || this.hasChoice()) return '';
    return momentText(run.completedAt ?? run.createdAt);
  });
  protected readonly lines = [96, 88, 72, 90, 64, 80, 45];
}
