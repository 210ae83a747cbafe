/*
 * Shows the connector's name, publisher, version, address and hosts, and swaps them for a form on
 * request. `edit` fills the form from the parsed manifest, and each field then merges its own key
 * into that copy, so the manifest stays as it is until `save`. Saving rewrites the manifest text
 * and closes the form, or keeps it open with the reason when the change is refused. With neither
 * an open form nor a readable summary, the block shows nothing.
 */
import { Component } from '@angular/core';

import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { type IdentityForm, applyIdentityForm, identityToForm } from '../manifest/identity';
import { ManifestBlock } from './manifest-block';
import { TextFieldComponent } from './text-field';

/** Who publishes the connector, and what it connects to. */
@Component({
  selector: 'qx-identity-block',
  imports: [FieldErrorComponent, TextFieldComponent],
  template: `
    @if (form(); as form) {
      <form (submit)="$event.preventDefault(); save()">
        <div class="fields">
          <qx-text-field
            class="wide"
            label="Name"
            [most]="120"
            [value]="form.name"
            (valueChange)="set({ name: $event })"
          />
          <qx-text-field
            class="wide"
            label="Description"
            [rows]="3"
            [value]="form.description"
            (valueChange)="set({ description: $event })"
          />
          <qx-text-field
            class="wide"
            label="Connects to"
            placeholder="https://api.example.com/v1"
            code
            [value]="form.baseUrl"
            (valueChange)="set({ baseUrl: $event })"
          />
          <p class="wide qx-hint">
            The address you enter is added to the allowed hosts automatically.
          </p>
          <qx-text-field
            label="Version"
            placeholder="1.0.0"
            [value]="form.version"
            (valueChange)="set({ version: $event })"
          />
          <qx-text-field
            label="Published by"
            [most]="120"
            [value]="form.publisherName"
            (valueChange)="set({ publisherName: $event })"
          />
          <qx-text-field
            label="Category"
            [most]="80"
            [value]="form.category"
            (valueChange)="set({ category: $event })"
          />
        </div>
        <div class="actions">
          <qx-field-error [message]="error()" />
          <button type="button" class="qx-button qx-button-ghost" (click)="cancel()">Cancel</button>
          <button class="qx-button">Save details</button>
        </div>
      </form>
    } @else if (manifest.manifestSummary(); as connector) {
      <header>
        <h4>{{ connector.name }}</h4>
        <button type="button" class="qx-button qx-button-small opener" (click)="edit()">
          Edit details
        </button>
      </header>
      <p [class.quiet]="!connector.description">
        {{ connector.description || 'No description yet.' }}
      </p>
      <dl>
        <dt>Published by</dt>
        <dd>
          {{ connector.publisher || 'Unnamed publisher' }}
          @if (connector.version) {
            · v{{ connector.version }}
          }
        </dd>
        <dt>Connects to</dt>
        <dd>{{ connector.baseUrl || 'Not set' }}</dd>
        <dt>Allowed hosts</dt>
        <dd>{{ connector.hosts.join(', ') || 'None declared' }}</dd>
      </dl>
    }
  `,
  styleUrl: './block.css',
})
export class IdentityBlockComponent extends ManifestBlock<IdentityForm> {
  /**
   * Does nothing while there is no parsed manifest. The button keeps the class `opener` because
   * the base class looks for it under that name to give the focus back after the form closes.
   */
  protected edit(): void {
    this.open(identityToForm);
  }

  /**
   * `applyIdentityForm` works on the manifest text as it is when saving, not on the one the form
   * was filled from. If it throws, the message appears beside the buttons and what was typed
   * stays.
   */
  protected save(): void {
    this.apply(applyIdentityForm);
  }
}
