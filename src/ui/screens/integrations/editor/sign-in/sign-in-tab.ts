import { Component, computed, inject, input } from '@angular/core';

import type { ApiAuthType } from '#shared/records/integration';

import { SelectComponent } from '../../../../kit/select/select';
import type { Change } from '../../../../services/editing/record-editing';
import type { ConnectorDraft, DraftPair } from '../connector-draft';
import { ConnectorEditor } from '../connector-editor';
import { PairRowsComponent } from '../pair-rows';
import { ManagedSignInComponent } from './managed-sign-in-view';

const AUTH_OPTIONS: readonly { readonly value: ApiAuthType; readonly label: string }[] = [
  { value: 'none', label: 'No auth' },
  { value: 'bearer', label: 'Bearer token' },
  { value: 'api-key', label: 'API key' },
  { value: 'basic', label: 'Basic auth' },
  { value: 'oauth2', label: 'Managed OAuth 2.0 (PKCE)' },
];

const SAVED = 'Saved — leave blank to keep';

/** How the API knows that a request may come in. */
@Component({
  selector: 'qx-sign-in-tab',
  imports: [ManagedSignInComponent, PairRowsComponent, SelectComponent],
  templateUrl: './sign-in-tab.html',
  styleUrl: '../editor-tab.css',
})
export class SignInTabComponent {
  protected readonly editor = inject(ConnectorEditor);

  readonly draft = input.required<ConnectorDraft>();

  protected readonly authOptions = AUTH_OPTIONS;
  /** A credential is stored, and it is one of the chosen kind. */
  protected readonly hasSaved = computed(
    () =>
      this.editor.hasStoredCredential() && this.editor.stored()?.authType === this.draft().authType,
  );

  protected placeholder(otherwise: string): string {
    return this.hasSaved() ? SAVED : otherwise;
  }

  protected set(changes: Partial<ConnectorDraft>): void {
    this.editor.edit((draft) => Object.assign(draft, changes));
  }

  /** Where the credential goes by default depends on its kind. */
  protected setAuthType(authType: ApiAuthType | null): void {
    if (!authType || authType === this.draft().authType) return;
    const stored = this.editor.stored();
    const isStored = stored?.authType === authType;
    const usualHeader = authType === 'bearer' || authType === 'basic' ? 'Authorization' : '';
    this.set({
      authType,
      authHeader: isStored ? (stored.authHeader ?? '') : usualHeader,
      authQueryParam: isStored ? (stored.authQueryParam ?? '') : '',
    });
    this.editor.removeStoredCredential(false);
  }

  protected changeHeaders(change: Change<DraftPair[]>): void {
    this.editor.edit((draft) => change(draft.headers));
  }
}
