import { Component, type ElementRef, inject, input, viewChild } from '@angular/core';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import type { EmailDraft } from './channel-drafts';
import { ChannelEditing } from './channel-editing';

/** Edits a mailbox that notifications are sent with. */
@Component({
  selector: 'qx-email-channel-card',
  imports: [IconButtonComponent],
  templateUrl: './email-channel-card.html',
  styleUrl: './channel-card.css',
})
export class EmailChannelCardComponent {
  protected readonly editing = inject(ChannelEditing);
  private readonly name = viewChild.required<ElementRef<HTMLInputElement>>('name');

  readonly email = input.required<EmailDraft>();

  protected readonly fields = [
    { key: 'host', label: 'SMTP host', placeholder: 'smtp.example.com', type: 'text' },
    { key: 'port', label: 'Port', placeholder: '587', type: 'number' },
    { key: 'username', label: 'Username', placeholder: '', type: 'text' },
    { key: 'password', label: 'Password', placeholder: 'Required', type: 'password' },
    { key: 'from', label: 'From address', placeholder: 'orvane@example.com', type: 'email' },
    { key: 'to', label: 'Default recipient', placeholder: 'team@example.com', type: 'email' },
  ] as const;

  protected setText(key: (typeof this.fields)[number]['key'], text: string): void {
    this.set({ [key]: text });
  }

  /** Begins with the name, which the user will want to replace. */
  focus(): void {
    this.name().nativeElement.select();
  }

  protected set(changes: Partial<EmailDraft>): void {
    this.editing.changeEmail(this.email().id, changes);
  }
}
