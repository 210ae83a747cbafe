/*
 * Offers three ways to start a draft: fetching a document by its address, introspecting a GraphQL
 * endpoint, or pasting the text. Each way is a form of its own, so Enter in a one-line field
 * submits that way and not its neighbours. The submit handler first prevents the default, since
 * the browser would otherwise load a new page, and then calls the matching import method of
 * ManifestDrafting. The buttons carry aria-disabled instead of disabled: that announces the state
 * and keeps them focusable, but by itself does not stop a submit, so an import method has to
 * expect calls with a blank field or during another import.
 */
import { Component, inject } from '@angular/core';

import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { TextFieldComponent } from '../blocks/text-field';
import { ManifestDrafting } from './manifest-drafting';

/** Takes a draft from an address, or from a document that was pasted. */
@Component({
  selector: 'qx-source-panel',
  imports: [FieldErrorComponent, TextFieldComponent],
  template: `
    <form class="beside" (submit)="$event.preventDefault(); drafting.importFromUrl()">
      <qx-text-field
        label="Fetch from a URL"
        placeholder="https://api.example.com/openapi.json"
        code
        [(value)]="drafting.sourceUrl"
      />
      <button
        class="qx-button"
        [attr.aria-disabled]="drafting.importingSpec() || !drafting.sourceUrl().trim()"
      >
        {{ drafting.importingSpec() ? 'Fetching…' : 'Fetch' }}
      </button>
    </form>
    <form (submit)="$event.preventDefault(); drafting.importFromGraphQl()">
      <div class="beside">
        <qx-text-field
          label="Or introspect a GraphQL endpoint"
          placeholder="https://api.example.com/graphql"
          code
          [(value)]="drafting.graphQlUrl"
        />
        <button
          class="qx-button"
          [attr.aria-disabled]="drafting.importingSpec() || !drafting.graphQlUrl().trim()"
        >
          {{ drafting.importingSpec() ? 'Reading…' : 'Introspect' }}
        </button>
      </div>
      <input
        #token
        class="qx-input"
        type="password"
        autocomplete="new-password"
        placeholder="Token, if it needs one"
        aria-label="Token for the GraphQL endpoint"
        [value]="drafting.graphQlToken()"
        (input)="drafting.graphQlToken.set(token.value)"
      />
      <p class="qx-hint">
        Every query and mutation becomes its own action. A token is used to read the schema and
        tells the draft how the API authenticates — it is not stored here. Endpoints with
        introspection switched off will refuse.
      </p>
    </form>
    <form (submit)="$event.preventDefault(); drafting.importFromText()">
      <qx-text-field
        label="Or paste the document"
        code
        [rows]="6"
        [most]="5000000"
        [(value)]="drafting.sourceText"
      />
      <qx-field-error [message]="drafting.sourceError()" />
      <div class="actions">
        <button type="button" class="qx-button qx-button-ghost" (click)="drafting.toggleSource()">
          Cancel
        </button>
        <button
          class="qx-button"
          [attr.aria-disabled]="drafting.importingSpec() || !drafting.sourceText().trim()"
        >
          {{ drafting.importingSpec() ? 'Reading…' : 'Build from this' }}
        </button>
      </div>
    </form>
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-4);
      padding: var(--qx-space-4);
      border-radius: var(--qx-radius-large);
      background: var(--qx-surface-2);
    }

    form {
      display: grid;
      gap: var(--qx-space-2);
    }

    .beside {
      display: flex;
      align-items: end;
      gap: var(--qx-space-2);
    }

    .beside qx-text-field {
      flex: 1;
    }

    /* It keeps its width while it works. */
    .beside button {
      min-width: 6.5rem;
    }

    .actions {
      display: flex;
      justify-content: flex-end;
      gap: var(--qx-space-2);
    }
  `,
})
export class SourcePanelComponent {
  /**
   * Holds all the state that the template shows; the panel keeps none. The panel does not provide
   * it either, so something further up the injector tree must. One importingSpec signal serves the
   * three forms, which is why an import begun in one of them changes the labels and dims the
   * buttons of all. The token is written back by hand on input, while the other fields bind both
   * ways.
   */
  protected readonly drafting = inject(ManifestDrafting);
}
