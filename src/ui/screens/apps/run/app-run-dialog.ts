/*
 * Puts the form of an app and the outcome of its runs into one dialog. The session is provided by
 * the component itself, so each dialog has its own, shared with the progress and result parts
 * inside it. The form hands its values to start(), which goes through the session; what comes back
 * is read from the session's signals. Leaving goes through close(), which may ask first, and
 * openTask() builds on its answer.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, ElementRef, computed, inject, viewChild } from '@angular/core';
import { Router } from '@angular/router';

import type { FormValues } from '#shared/forms/form-values';
import type { AppDefinition } from '#shared/records/app';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { FormRuntimeComponent } from '../../../kit/form-runtime/form-runtime';
import type { FormRunPayload } from '../../../kit/form-runtime/form-session';
import { showNewResult } from '../../../kit/form-runtime/show-new-result';
import { typedAddresses } from '../../../kit/form-runtime/values/typed-addresses';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { AppRunSessionService } from '../../../services/app-run-session';
import { AppAvatarComponent } from '../list/app-avatar';
import { RunProgressComponent } from './run-progress';
import { RunResultComponent } from './run-result';

/** An app at work: its form, and what comes of it. */
@Component({
  selector: 'qx-app-run-dialog',
  imports: [
    AppAvatarComponent,
    FormRuntimeComponent,
    IconButtonComponent,
    IconComponent,
    RunProgressComponent,
    RunResultComponent,
  ],
  providers: [AppRunSessionService],
  host: {
    class: 'qx-dialog',
    'data-asks-before-loss': '',
    '[class.has-result]': 'hasResult',
    '[class.wide]': 'showsResult',
  },
  templateUrl: './app-run-dialog.html',
  styleUrl: './app-run-dialog.css',
})
export class AppRunDialogComponent {
  protected readonly app = inject<AppDefinition>(DIALOG_DATA);
  protected readonly session = inject(AppRunSessionService);
  private readonly dialog = inject(DialogRef);
  private readonly router = inject(Router);
  private readonly confirmations = inject(ConfirmService);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /** Such forms have a place of their own for the result. */
  protected readonly showsResult = ['split', 'workbench'].includes(this.app.formLayout?.mode ?? '');
  /**
   * Whether there is a pane beside the form. Layout "split" gives showsResult and no pane; no
   * layout with preview mode "default" gives the pane; no layout with "none" gives neither.
   */
  protected readonly hasResult = !this.showsResult && this.app.previewMode !== 'none';
  /**
   * Only the first document of the result; undefined while there is no result, or when it has
   * none.
   */
  protected readonly document = computed(() => this.session.result()?.documents[0]);

  /**
   * An arrow function in a field, so it keeps its `this` when passed on as a value.
   */
  protected readonly typedFor = (values: FormValues) =>
    typedAddresses(this.app.formFields, this.app.formLayout, values);

  private readonly form = viewChild(FormRuntimeComponent);
  /** Something was entered that no run has taken. */
  protected isUnsent = false;
  /**
   * Takes a function, because the flag changes after this line; the plain value would stay false.
   * The session and the flag must be declared above it.
   */
  private readonly showResultOf = showNewResult(this.session, () => this.isUnsent);

  constructor() {
    void this.session.attach(this.app);
  }

  protected async start({ values, attachments }: FormRunPayload): Promise<void> {
    const run = await this.session.start(values, attachments);
    // Without a run the entries still count as unsent, so closing can still ask about them.
    if (!run) return;
    // Cleared before the next call, whose helper can ask for the flag.
    this.isUnsent = false;
    this.showResultOf(run.id);
    // In a narrow window it stands below the form.
    this.element.querySelector('.outcome')?.scrollIntoView({ block: 'nearest' });
  }

  protected async openTask(id: string): Promise<void> {
    // If the user would rather go on with the form, the task isn't opened either.
    if (await this.close()) await this.router.navigate(['/tasks', id]);
  }

  /**
   * Closes unless the user objects, and tells whether it did.
   */
  protected async close(): Promise<boolean> {
    // Asks only if something is unsent and the form also holds what would be lost. Typed text
    // alone closes at once when holdsUnkept() is false, and so does a dialog whose form isn't
    // there yet. The question comes last, so it isn't shown when an earlier test already allows
    // closing.
    const mayClose =
      !this.isUnsent ||
      !this.form()?.holdsUnkept() ||
      (await this.confirmations.confirm({
        title: 'Close the form?',
        message: 'The files and passwords that you have entered are not kept.',
        confirmText: 'Close',
        cancelText: 'Go on',
      }));
    if (mayClose) this.dialog.close();
    return mayClose;
  }
}
