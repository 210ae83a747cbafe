/*
 * Shows whether the connector is still supported, and changes that in a form with a status, an end
 * date and a message. The form is a copy taken from the parsed manifest; each control merges its
 * own key into it, and `save` writes the whole back into the manifest text. Outside the form, an
 * active connector gets plain text, a revoked one a danger badge, and any other status a warning
 * badge.
 */
import { Component } from '@angular/core';

import { DatePickerComponent } from '../../../../kit/date/date-picker';
import { SelectComponent } from '../../../../kit/select/select';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import {
  LIFECYCLE_STATUSES,
  type LifecycleForm,
  applyLifecycleForm,
  lifecycleToForm,
} from '../manifest/support-status';
import { lifecycleLabel, optionsOf } from './labels';
import { ManifestBlock } from './manifest-block';
import { TextFieldComponent } from './text-field';

/** Whether the publisher still looks after the connector. */
@Component({
  selector: 'qx-support-block',
  imports: [DatePickerComponent, FieldErrorComponent, SelectComponent, TextFieldComponent],
  template: `
    @if (form(); as form) {
      <form (submit)="$event.preventDefault(); save()">
        <div class="fields">
          <div class="qx-field">
            <span class="qx-label" id="builder-support-status">Support status</span>
            <qx-select
              ariaLabelledBy="builder-support-status"
              [searchable]="false"
              [options]="lifecycleStatusOptions"
              [value]="form.status"
              (valueChange)="$event && set({ status: $event })"
            />
          </div>
          <div class="qx-field">
            <span class="qx-label">Supported until (optional)</span>
            <qx-date-picker
              ariaLabel="Supported until"
              placeholder="No end"
              [value]="form.supportUntil"
              (valueChange)="set({ supportUntil: $event })"
            />
          </div>
          <qx-text-field
            class="wide"
            label="What people using it should do"
            [rows]="3"
            [value]="form.message"
            (valueChange)="set({ message: $event })"
          />
        </div>
        <div class="actions">
          <qx-field-error [message]="error()" />
          <button type="button" class="qx-button qx-button-ghost" (click)="cancel()">Cancel</button>
          <button class="qx-button">Save status</button>
        </div>
      </form>
    } @else if (manifest.manifestSummary(); as connector) {
      <header>
        <h4>Support status</h4>
        <button
          type="button"
          class="qx-button qx-button-small opener"
          aria-label="Change support status"
          (click)="edit()"
        >
          Change
        </button>
      </header>
      <p class="line">
        @if (connector.lifecycleStatus === 'active') {
          {{ lifecycleLabel(connector.lifecycleStatus) }}
        } @else {
          <span
            class="qx-badge"
            [class]="connector.lifecycleStatus === 'revoked' ? 'qx-tone-danger' : 'qx-tone-warning'"
            >{{ lifecycleLabel(connector.lifecycleStatus) }}</span
          >
        }
      </p>
      @if (connector.lifecycleMessage) {
        <p class="quiet">{{ connector.lifecycleMessage }}</p>
      }
    }
  `,
  styleUrl: './block.css',
})
export class SupportBlockComponent extends ManifestBlock<LifecycleForm> {
  /**
   * The select offers these in the order of `LIFECYCLE_STATUSES`. When it reports an empty choice,
   * the template passes nothing on, so the form keeps its last status.
   */
  protected readonly lifecycleStatusOptions = optionsOf(LIFECYCLE_STATUSES, lifecycleLabel);
  /**
   * The summary may carry a status that has no label. It is then shown as written, in a warning
   * badge.
   */
  protected readonly lifecycleLabel = lifecycleLabel;

  /**
   * Starts from the manifest as it is now, so anything typed earlier and cancelled is gone.
   */
  protected edit(): void {
    this.open(lifecycleToForm);
  }

  /**
   * Closes the form only if the change was accepted. A refusal leaves the status, date and message
   * as typed and shows the reason next to the buttons.
   */
  protected save(): void {
    this.apply(applyLifecycleForm);
  }
}
