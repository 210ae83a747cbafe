/*
 * Edits the basic fields of the connector draft held by the shared editor service, offers its
 * categories and leads over to the endpoint import.
 */
import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IconComponent } from '../../../kit/icon/icon';
import { SelectComponent } from '../../../kit/select/select';
import { ApiConnectors } from '../list/api-connectors';
import type { ConnectorDraft } from './connector-draft';
import { ConnectorEditor } from './connector-editor';
import { EndpointImport } from './endpoints/endpoint-import';

/** What a connector is called, where it leads and who may use it. */
@Component({
  selector: 'qx-basics-tab',
  imports: [IconComponent, RouterLink, SelectComponent],
  templateUrl: './basics-tab.html',
  styleUrl: './editor-tab.css',
})
export class BasicsTabComponent {
  private readonly editor = inject(ConnectorEditor);
  private readonly import = inject(EndpointImport);
  private readonly connectors = inject(ApiConnectors);

  readonly draft = input.required<ConnectorDraft>();

  protected readonly categories = computed(() => {
    const managed = this.connectors.categories().map(({ name, isDefault }) => ({
      value: name,
      label: isDefault ? `${name} (default)` : name,
    }));
    // A category missing from the managed list is put first as its own choice, so the select can
    // still show it: Sales becomes "Sales (not managed)". An empty one adds nothing.
    const own = this.draft().category.trim();
    return !own || managed.some(({ value }) => value === own)
      ? managed
      : [{ value: own, label: `${own} (not managed)` }, ...managed];
  });

  /**
   * New as long as the editor has no stored connector.
   */
  protected readonly isNew = computed(() => !this.editor.stored());

  /** The description of an API fills in what this tab asks for. */
  protected importSpec(): void {
    // The import is opened in its shared service, so the endpoints tab finds it open.
    this.import.isOpen.set(true);
    this.editor.tab.set('endpoints');
  }

  protected set(changes: Partial<ConnectorDraft>): void {
    // Only the given fields are overwritten; the rest of the draft stays.
    this.editor.edit((draft) => Object.assign(draft, changes));
  }
}
