/*
 * Edits the three rate limits of the draft as plain text fields that accept digits alone, storing
 * a number or null on each input.
 */
import { Component, inject } from '@angular/core';

import { AgentDraft } from './agent-draft';

/**
 * Each name is both the key in the agent form and the id of its input. "as const" keeps the names
 * literal, so that set accepts no other key.
 */
const FIELDS = [
  { name: 'requestsPerMinute', label: 'Requests / minute (RPM)' },
  { name: 'tokensPerMinute', label: 'Tokens / minute (TPM)' },
  { name: 'rateLimitMaxWaitMinutes', label: 'Auto-wait on limit (minutes)' },
] as const;

/** The limits of the user's plan. */
@Component({
  selector: 'qx-limits-tab',
  template: `
    <section>
      <h3>Rate limits (your plan)</h3>
      <p class="qx-hint">
        Orvane throttles requests to stay under these limits and avoid 429 errors. If a limit is
        hit, runs pause and resume automatically (up to the auto-wait below). Leave blank for no
        limit. Match your provider plan (e.g. Groq Developer: 1000 RPM, 300000 TPM).
      </p>
      <div class="fields three">
        @for (field of fields; track field.name) {
          <div class="qx-field">
            <label class="qx-label" [attr.for]="field.name">{{ field.label }}</label>
            <input
              #limit
              class="qx-input"
              inputmode="numeric"
              autocomplete="off"
              [id]="field.name"
              [value]="draft.form()[field.name] ?? ''"
              (input)="set(field.name, limit)"
            />
          </div>
        }
      </div>
    </section>
  `,
  styleUrl: './editor-tab.css',
})
export class LimitsTabComponent {
  protected readonly draft = inject(AgentDraft);
  protected readonly fields = FIELDS;

  /** Takes whole numbers only: whatever else is typed does not appear. */
  protected set(name: (typeof FIELDS)[number]['name'], field: HTMLInputElement): void {
    // Written back to the element first, so the user sees what is stored: "1,000 rpm" becomes
    // "1000". Twelve digits stay well within what a number holds exactly.
    field.value = field.value.replace(/\D/g, '').slice(0, 12);
    // An empty field gives null, meaning no limit, but "0" is a non-empty string and is stored as
    // 0.
    this.draft.set({ [name]: field.value ? Number(field.value) : null });
  }
}
