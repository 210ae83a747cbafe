/*
 * Has the main process read an API description, from an address or pasted text, and adds its
 * endpoints to the open draft. A preview only shows what was found; the import reads the document
 * again and does not use the preview. Both share one busy signal, so they cannot overlap. The
 * import goes into the draft as a single edit, and nothing is stored until the connector is saved.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { SpecPreview } from '#shared/records/api-document';
import { counted } from '#shared/text/counted';

import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';
import {
  type ConnectorDraft,
  type DraftEndpoint,
  isUntouched,
  withFreshIds,
} from '../connector-draft';
import { ConnectorEditor } from '../connector-editor';

export type ImportFormat = 'openapi' | 'postman';

/** Reads endpoints from the description of an API into the draft. */
@Injectable()
export class EndpointImport {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly editor = inject(ConnectorEditor);

  readonly isOpen = signal(false);
  readonly format = signal<ImportFormat>('openapi');
  readonly mode = signal<'paste' | 'url'>('url');
  readonly text = signal('');
  readonly address = signal('');
  readonly busy = signal(false);
  /** What the document describes, once it was looked at. */
  readonly found = signal<SpecPreview | undefined>(undefined);
  /**
   * Only the field of the current mode counts, so text left over in the other one does not make
   * the form ready.
   */
  readonly isReady = computed(
    () => (this.mode() === 'url' ? this.address() : this.text()).trim() !== '',
  );

  async preview(): Promise<void> {
    const document = await this.read();
    if (document) this.found.set(document);
  }

  /** Answers the endpoints that were added. */
  async run(): Promise<readonly DraftEndpoint[]> {
    // Visit and address are taken before the wait, as both may change while the document is read.
    // If another connector is open by then, its draft is left alone.
    const { visit } = this.editor;
    const address = this.mode() === 'url' ? this.address().trim() : null;
    const document = await this.read();
    if (!document || visit !== this.editor.visit) return [];
    const count = document.endpoints.length;
    if (count === 0) {
      this.toasts.error(
        'No endpoints found',
        'The spec did not contain any recognisable endpoints.',
      );
      return [];
    }
    const isNew = !this.editor.stored();
    // Assigned inside the edit below and returned at the end, so this relies on the edit running
    // its callback before it returns.
    let added: readonly DraftEndpoint[] = [];
    this.editor.edit((draft) => {
      // The untouched starter endpoint goes: importing two endpoints into a blank draft leaves
      // two, not three. It is dropped before ids are handed out, so its id is free again.
      const kept = draft.endpoints.filter((endpoint) => !isUntouched(endpoint));
      added = withFreshIds(document.endpoints, kept);
      draft.endpoints = [...kept, ...added];
      if (isNew) fillIn(draft, document, this.format(), address);
    });
    this.toasts.success(
      `${counted(count, 'endpoint')} imported`,
      'Added to the endpoint list below.',
    );
    // The form is cleared only after a successful import, so after a failure or an empty document
    // the input is still there to correct.
    this.isOpen.set(false);
    this.text.set('');
    this.address.set('');
    this.found.set(undefined);
    return added;
  }

  private async read(): Promise<SpecPreview | undefined> {
    if (this.busy() || !this.isReady()) return undefined;
    return this.toasts.once(this.busy, 'Import failed', () =>
      this.ipc.invoke(IPC.integrations.previewSpec, {
        sourceType: this.format(),
        ...(this.mode() === 'url'
          ? { sourceUri: this.address().trim() }
          : { specText: this.text().trim() }),
      }),
    );
  }
}

/** What a new connector does not say yet, its description does. What the user wrote stays. */
function fillIn(
  draft: ConnectorDraft,
  document: SpecPreview,
  sourceType: ImportFormat,
  sourceUri: string | null,
): void {
  // Fills the name only when it is empty, with at most 120 characters of the document's.
  draft.name ||= document.name.slice(0, 120);
  draft.description ||= document.description;
  draft.sourceType = sourceType;
  draft.sourceUri = sourceUri;
  // The sign-in belongs to the address. A base URL that was already there keeps its own sign-in
  // settings, and a sign-in kind already chosen stays even when the address is filled in.
  if (draft.baseUrl) return;
  draft.baseUrl = document.baseUrl;
  if (draft.authType !== 'none') return;
  draft.authType = document.authType;
  draft.authHeader = document.authHeader ?? '';
  draft.authQueryParam = document.authQueryParam ?? '';
}
