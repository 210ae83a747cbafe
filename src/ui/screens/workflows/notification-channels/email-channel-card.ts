/*
 * Edits one email destination without keeping a copy of it. The draft comes in as an input, and
 * every edit goes by its id to the shared `ChannelEditing`, whose new draft then has to come back
 * through that input.
 */
import { Component, inject, input, viewChild } from '@angular/core';

import type { EmailDraft } from './channel-drafts';
import { ChannelEditing } from './channel-editing';
import { ChannelHeadingComponent } from './channel-heading';

/**
 * Each key is also the name of a member of `EmailDraft` that holds text, which `setText` and
 * `isMissing` rely on to write and trim it.
 */
const FIELDS = [
  { key: 'host', label: 'SMTP host', placeholder: 'smtp.example.com', type: 'text' },
  { key: 'port', label: 'Port', placeholder: '587', type: 'number' },
  { key: 'username', label: 'Username', placeholder: '', type: 'text' },
  { key: 'password', label: 'Password', placeholder: 'Required', type: 'password' },
  { key: 'from', label: 'From address', placeholder: 'orvane@example.com', type: 'email' },
  { key: 'to', label: 'Default recipient', placeholder: 'team@example.com', type: 'email' },
] as const;
type FieldKey = (typeof FIELDS)[number]['key'];

/** Edits a mailbox that notifications are sent with. */
@Component({
  selector: 'qx-email-channel-card',
  imports: [ChannelHeadingComponent],
  templateUrl: './email-channel-card.html',
  styleUrl: './channel-card.css',
})
export class EmailChannelCardComponent {
  protected readonly editing = inject(ChannelEditing);
  private readonly heading = viewChild.required(ChannelHeadingComponent);

  readonly email = input.required<EmailDraft>();

  protected readonly fields = FIELDS;

  protected setText(key: FieldKey, text: string): void {
    this.set({ [key]: text });
  }

  protected isMissing(key: FieldKey): boolean {
    const email = this.email();
    // A stored password never comes back to the form, so its empty field is not a gap.
    const isStored = key === 'password' && email.hasPassword;
    // Marks appear only after a refused save, and only on active destinations; a field of mere
    // spaces counts as empty.
    return this.editing.isRefused() && email.enabled && !isStored && !email[key].trim();
  }

  focus(): void {
    this.heading().focus();
  }

  protected set(changes: Partial<EmailDraft>): void {
    this.editing.changeEmail(this.email().id, changes);
  }
}
