/*
 * Edits the extra headers and previews the key header. Nothing is kept here: each change goes as a
 * new list into the shared draft, whose form the preview follows.
 */
import { Component, computed, inject } from '@angular/core';

import type { ExtraHeader } from '#shared/records/provider';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { AgentDraft } from './agent-draft';
import { DraftModels } from './draft-models';

/** How the key and other headers travel, and which models the agent has. */
@Component({
  selector: 'qx-access-tab',
  imports: [IconButtonComponent, IconComponent],
  templateUrl: './access-tab.html',
  styleUrls: ['./editor-tab.css', './access-tab.css'],
})
export class AccessTabComponent {
  protected readonly draft = inject(AgentDraft);
  protected readonly models = inject(DraftModels);

  /** The header as the service will see it, without the key itself. */
  protected readonly authPreview = computed(() => {
    // An empty header name gives an empty preview. An empty prefix is left out with its space, so
    // "Authorization" with "Bearer" shows both words, and without it only the name and the
    // placeholder.
    const { apiKeyHeader, apiKeyPrefix } = this.draft.form();
    const header = apiKeyHeader.trim();
    return header && `${header}: ${[apiKeyPrefix.trim(), '<key>'].filter(Boolean).join(' ')}`;
  });

  protected addExtraHeader(): void {
    this.draft.set({ extraHeaders: [...this.draft.form().extraHeaders, { key: '', value: '' }] });
  }

  /**
   * Copies the list and the changed entry, because the draft compares its form with the opened
   * one, which may still hold the same array.
   */
  protected setExtraHeader(index: number, changes: Partial<ExtraHeader>): void {
    this.draft.set({
      extraHeaders: this.draft
        .form()
        .extraHeaders.map((header, each) => (each === index ? { ...header, ...changes } : header)),
    });
  }

  protected removeExtraHeader(index: number): void {
    this.draft.set({ extraHeaders: this.draft.form().extraHeaders.toSpliced(index, 1) });
  }
}
