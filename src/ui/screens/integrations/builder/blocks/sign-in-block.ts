/*
 * Shows how the connector signs in and edits it in a form, which the base class opens, holds and
 * applies. For OAuth, the form can also be filled by a lookup that starts from the manifest's base
 * address. What it finds goes into the form only, so nothing reaches the manifest before `save`.
 */
import { Component, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import { API_AUTH_TYPES } from '#shared/records/integration';
import { counted } from '#shared/text/counted';
import { plainText } from '#shared/workflow/json-value';

import { SelectComponent } from '../../../../kit/select/select';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { type AuthForm, applyAuthForm, authToForm } from '../manifest/sign-in';
import { authLabel, optionsOf } from './labels';
import { ManifestBlock } from './manifest-block';
import { TextFieldComponent } from './text-field';

/** How the connector signs in. */
@Component({
  selector: 'qx-sign-in-block',
  imports: [FieldErrorComponent, SelectComponent, TextFieldComponent],
  templateUrl: './sign-in-block.html',
  styleUrl: './block.css',
})
export class SignInBlockComponent extends ManifestBlock<AuthForm> {
  private readonly ipc = inject(IpcClient);

  protected readonly counted = counted;
  protected readonly authTypeOptions = optionsOf(API_AUTH_TYPES, authLabel);
  protected readonly authLabel = authLabel;
  protected readonly discoveringOAuth = signal(false);

  protected edit(): void {
    this.open(authToForm);
  }

  protected save(): void {
    this.apply(applyAuthForm);
  }

  /** Asks the API itself where its users sign in. */
  protected async discoverOAuthForBuilder(): Promise<void> {
    // A second press during a lookup is ignored.
    if (this.discoveringOAuth()) return;
    const baseUrl = plainText(this.manifest.parsedManifest()?.['baseUrl']).trim();
    if (!baseUrl) {
      this.error.set(
        'Set the address this connector calls first — that is where its sign-in addresses are looked up.',
      );
      return;
    }
    this.discoveringOAuth.set(true);
    this.error.set('');
    // The manifest may be replaced during the lookup. An answer that comes after that is dropped,
    // or it would fill the form of another connector.
    const visit = this.manifest.visit();
    try {
      const found = await this.ipc.invoke(IPC.integrations.discoverOAuth, { baseUrl });
      if (visit !== this.manifest.visit()) return;
      if (!found) {
        this.error.set(
          "This API does not publish its sign-in addresses, so they have to be entered by hand — they are in the provider's developer documentation.",
        );
        return;
      }
      const { authorizationUrl, tokenUrl, revocationUrl, scopesSupported } = found;
      // Has no effect if the form was closed meanwhile. A missing revocation address empties its
      // field, but an empty list of scopes leaves the typed ones alone. Two scopes such as
      // "orders.read" and "orders.write" become two lines.
      this.set({
        authorizationUrl,
        tokenUrl,
        revocationUrl: revocationUrl ?? '',
        ...(scopesSupported.length > 0 && { scopes: scopesSupported.join('\n') }),
      });
    } catch (error) {
      this.error.set(failureText(error, 'The lookup could not be run.'));
    } finally {
      // Runs after the early returns too, so the lookup can be started again.
      this.discoveringOAuth.set(false);
    }
  }
}
