import { Component, computed, input, output } from '@angular/core';

import type { EmailTriggerProvider } from '#shared/records/email-trigger';

import { IconComponent } from '../../../../kit/icon/icon';
import type { Missing, TriggerForm } from './trigger-form';

interface PasswordGuide {
  /** Where the service makes app passwords. */
  readonly path: string;
  readonly link?: string;
  readonly warning?: string;
}

const GUIDES: Readonly<Record<EmailTriggerProvider, PasswordGuide>> = {
  gmail: {
    path: 'Gmail → Google Account → Security → App passwords. The page shows once 2-step verification is on.',
    link: 'https://myaccount.google.com/apppasswords',
  },
  outlook: {
    path: '',
    warning:
      'Outlook and Microsoft 365 take no app passwords any more, so Orvane cannot sign in there. Have Outlook forward the messages to a mailbox at Gmail, Zoho or your own provider, and connect that one.',
  },
  zoho: {
    path: 'Zoho → Settings → Security → App passwords. IMAP access is in the settings of Zoho Mail.',
    link: 'https://accounts.zoho.com/home#security/app_password',
  },
  imap: {
    path: 'Your provider says where it makes them. Some take the normal password for IMAP.',
  },
};

/** Which mailbox it is, and how Orvane gets in. */
@Component({
  selector: 'qx-mailbox-fields',
  imports: [IconComponent],
  template: `
    @let form = this.form();
    @let missing = this.missing();
    @let guide = this.guide();
    <section>
      <header>
        <h3>Mailbox</h3>
        @if (guide.path) {
          <p>
            Use an <strong>app password</strong> with IMAP enabled — not your normal login.
            {{ guide.path }}
            @if (guide.link; as link) {
              <a target="_blank" rel="noopener" [href]="link">Open app passwords</a>
            }
          </p>
        }
        <p>Orvane polls from this machine; nothing is exposed publicly.</p>
      </header>
      @if (guide.warning; as warning) {
        <p class="qx-note qx-tone-warning"><qx-icon name="warning" [size]="14" />{{ warning }}</p>
      }
      <div class="fields level">
        <div class="qx-field">
          <label class="qx-label" for="mailbox-address">Mailbox address</label>
          <input
            #address
            id="mailbox-address"
            class="qx-input"
            autocomplete="off"
            placeholder="you@example.com"
            [value]="form.username"
            [attr.aria-invalid]="!!missing.username"
            (input)="changed.emit({ username: address.value })"
          />
        </div>
        <div class="qx-field">
          <label class="qx-label" for="mailbox-password"
            >App password {{ editing() ? '(leave blank to keep current)' : '' }}</label
          >
          <input
            #password
            id="mailbox-password"
            type="password"
            class="qx-input"
            autocomplete="new-password"
            placeholder="App-specific password"
            [value]="form.password"
            [attr.aria-invalid]="!!missing.password"
            (input)="changed.emit({ password: password.value })"
          />
        </div>
        <div class="qx-field">
          <label class="qx-label" for="mailbox-folder">Folder</label>
          <input
            #folder
            id="mailbox-folder"
            class="qx-input"
            placeholder="INBOX"
            [value]="form.folder"
            (input)="changed.emit({ folder: folder.value })"
          />
        </div>
      </div>
      @if (form.source === 'email:imap') {
        <div class="fields">
          <div class="qx-field">
            <label class="qx-label" for="mailbox-host">IMAP host</label>
            <input
              #host
              id="mailbox-host"
              class="qx-input"
              placeholder="imap.example.com"
              [value]="form.host"
              [attr.aria-invalid]="!!missing.host"
              (input)="changed.emit({ host: host.value })"
            />
          </div>
          <div class="qx-field">
            <label class="qx-label" for="mailbox-port">Port</label>
            <input
              #port
              id="mailbox-port"
              type="number"
              class="qx-input"
              min="1"
              max="65535"
              [value]="form.port"
              [attr.aria-invalid]="!!missing.port"
              (input)="changed.emit({ port: port.valueAsNumber })"
            />
          </div>
          <label class="qx-choice secure">
            <input
              #secure
              type="checkbox"
              [checked]="form.secure"
              (change)="changed.emit({ secure: secure.checked })"
            />
            SSL/TLS
          </label>
        </div>
      }
    </section>
  `,
  styleUrl: './trigger-editor.css',
  styles: `
    .secure {
      align-self: end;
      min-height: var(--qx-control);
    }
  `,
})
export class MailboxFieldsComponent {
  readonly form = input.required<TriggerForm>();
  readonly missing = input.required<Missing>();
  readonly editing = input.required<boolean>();
  readonly changed = output<Partial<TriggerForm>>();

  protected readonly guide = computed((): PasswordGuide => {
    const guides: Readonly<Record<string, PasswordGuide>> = GUIDES;
    return guides[this.form().source.replace('email:', '')] ?? GUIDES.imap;
  });
}
