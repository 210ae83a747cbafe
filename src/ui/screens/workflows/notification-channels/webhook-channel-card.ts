/*
 * Edits one webhook destination, using the shared heading for its name, active flag and removal.
 * It keeps no copy: changes go to `ChannelEditing` under the draft's id and are stored only when
 * the user saves.
 */
import { Component, inject, input, viewChild } from '@angular/core';

import { SelectComponent } from '../../../kit/select/select';
import type { WebhookDraft } from './channel-drafts';
import { ChannelEditing } from './channel-editing';
import { ChannelHeadingComponent } from './channel-heading';

/** Edits an address that notifications are posted to. */
@Component({
  selector: 'qx-webhook-channel-card',
  imports: [ChannelHeadingComponent, SelectComponent],
  templateUrl: './webhook-channel-card.html',
  styleUrl: './channel-card.css',
})
export class WebhookChannelCardComponent {
  protected readonly editing = inject(ChannelEditing);
  private readonly heading = viewChild.required(ChannelHeadingComponent);

  readonly webhook = input.required<WebhookDraft>();

  /**
   * `as const` keeps the values as literal types instead of plain strings, so they can be matched
   * against the draft's `type`.
   */
  protected readonly webhookTypes = [
    { value: 'slack', label: 'Slack' },
    { value: 'teams', label: 'Microsoft Teams' },
    { value: 'webhook', label: 'Generic webhook' },
  ] as const;

  focus(): void {
    this.heading().focus();
  }

  protected set(changes: Partial<WebhookDraft>): void {
    this.editing.changeWebhook(this.webhook().id, changes);
  }
}
