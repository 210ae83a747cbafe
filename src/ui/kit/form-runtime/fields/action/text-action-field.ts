/*
 * Draws a line of text with a button that sends an HTTP request built from the values of the form,
 * and writes parts of the answer back into the form. Enter and the button both lead to runAction,
 * which builds the request with actionRequest, sends it over IPC and gives what valuesOfAnswer
 * finds to the shared FormSession. The loading signal makes the text read-only while the request
 * runs; state and message together decide what stands below the line.
 */
import { Component, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';

import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { IconComponent } from '../../../icon/icon';
import { FieldErrorComponent } from '../../../small/field-error';
import { LoaderComponent } from '../../../small/loader';
import { FieldDirective } from '../../field-control';
import { FormSession } from '../../form-session';
import { type HttpAction, actionRequest, valuesOfAnswer } from './action-request';

/**
 * Used when a field has no httpAction, so that config is always an object and its readers need no
 * check for a missing one.
 */
const NO_ACTION: HttpAction = { buttonLabel: 'Fetch', method: 'GET', url: '' };

/** A line of text with a button, which asks a server and fills other fields with its answer. */
@Component({
  selector: 'qx-text-action-runtime-field',
  imports: [FieldErrorComponent, IconComponent, LoaderComponent],
  template: `
    <div class="line">
      <input
        #line
        class="qx-input"
        autocomplete="off"
        [id]="control().id"
        [placeholder]="field().placeholder ?? ''"
        [attr.minlength]="field().minLength"
        [attr.maxlength]="field().maxLength"
        [attr.aria-required]="control().required() || null"
        [attr.aria-invalid]="isInvalid() || null"
        [attr.aria-describedby]="control().noteId"
        [disabled]="control().disabled()"
        [readOnly]="control().readOnly() || loading()"
        [value]="text()"
        (input)="write(line)"
        (keydown.enter)="runAction()"
      />
      <button
        type="button"
        class="qx-button"
        [disabled]="isLocked() || !canRun()"
        [attr.aria-disabled]="loading() || null"
        (click)="runAction()"
      >
        @if (loading()) {
          <qx-loader [size]="14" tone="current" label="Generating" />
        } @else {
          <qx-icon name="send" [size]="14" />
        }
        {{ config().buttonLabel || 'Fetch' }}
      </button>
    </div>
    @if (state() === 'error') {
      <qx-field-error [message]="message()" />
    } @else {
      <p class="done" role="status">{{ message() }}</p>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: 0.375rem;
    }

    .line {
      display: flex;
      gap: var(--qx-space-2);
    }

    input {
      flex: 1;
      min-width: 0;
    }

    button {
      flex: none;
    }

    .done {
      color: var(--qx-success);
      font-size: var(--qx-type-small);
    }

    .done:empty {
      display: none;
    }
  `,
})
export class TextActionRuntimeFieldComponent extends FieldDirective {
  private readonly session = inject(FormSession);
  private readonly ipc = inject(IpcClient);

  protected readonly config = computed(() => this.field().httpAction ?? NO_ACTION);
  protected readonly canRun = computed(() => this.config().url.trim() !== '');
  /** The text can't change meanwhile: the answer belongs to it. */
  protected readonly loading = signal(false);
  protected readonly message = signal('');
  protected readonly state = signal<'idle' | 'success' | 'error'>('idle');

  protected async runAction(): Promise<void> {
    // While loading, the button is only marked aria-disabled and still takes clicks, and Enter in
    // the input doesn't pass through the button at all. So each condition is checked again here,
    // which also keeps a second request from starting beside the first.
    if (this.loading() || this.isLocked() || !this.canRun()) return;
    this.tell('idle', '');
    this.loading.set(true);
    try {
      const action = this.config();
      // Later keys win. The current text replaces what the session holds under the key of this
      // field, and "value" means this text even if another field has that key. Inside the try,
      // since actionRequest throws when a needed part of the path has no value.
      const request = actionRequest(action, {
        ...this.session.runValues(),
        [this.field().key]: this.value(),
        value: this.value(),
      });
      // Checked after the values are filled in, since only then is the address whole. One without
      // a scheme, such as "/items/5", fails here and is not sent.
      if (!URL.canParse(request.url)) {
        throw new Error('The address of this button is not complete. Ask the owner of the app.');
      }
      const answer = await this.ipc.invoke(IPC.apps.httpRequest, request);
      const patch = valuesOfAnswer(action, answer);
      // Counts the keys that are filled, not the bindings: two bindings with the same target count
      // once, and a path that finds nothing doesn't count.
      const count = Object.keys(patch).length;
      if (count > 0) this.session.applyValuesPatch(patch);
      const outcome =
        count > 0
          ? `Fetched and filled ${count} field(s).`
          : `Request completed with HTTP ${answer.status}.`;
      this.tell('success', outcome);
    } catch (error) {
      this.tell('error', failureText(error, 'The request failed.'));
    } finally {
      // Runs after failures too; otherwise the text would stay read-only and the guard above would
      // refuse each later try.
      this.loading.set(false);
    }
  }

  private tell(state: 'idle' | 'success' | 'error', message: string): void {
    this.state.set(state);
    this.message.set(message);
  }
}
