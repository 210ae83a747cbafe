import { Component, type ElementRef, inject, input, viewChild } from '@angular/core';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import type { WebhookDraft } from './channel-drafts';
import { ChannelEditing } from './channel-editing';

/** Edits an address that notifications are posted to. */
@Component({
  selector: 'qx-webhook-channel-card',
  imports: [IconButtonComponent, SelectComponent],
  templateUrl: './webhook-channel-card.html',
  styleUrl: './channel-card.css',
})
export class WebhookChannelCardComponent {
  protected readonly editing = inject(ChannelEditing);
  private readonly name = viewChild.required<ElementRef<HTMLInputElement>>('name');

  readonly webhook = input.required<WebhookDraft>();

  protected readonly webhookTypes = [
    { value: 'slack', label: 'Slack' },
    { value: 'teams', label: 'Microsoft Teams' },
    { value: 'webhook', label: 'Generic webhook' },
  ] as const;

  /** Begins with the name, which the user will want to replace. */
  focus(): void {
    this.name().nativeElement.select();
  }

  protected set(changes: Partial<WebhookDraft>): void {
    this.editing.changeWebhook(this.webhook().id, changes);
  }
}
