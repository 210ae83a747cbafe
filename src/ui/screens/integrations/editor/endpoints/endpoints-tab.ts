import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  inject,
  input,
  signal,
} from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import type { Change } from '../../../../services/editing/record-editing';
import { type ConnectorDraft, type DraftEndpoint, newEndpoint } from '../connector-draft';
import { ConnectorEditor } from '../connector-editor';
import { EndpointImport } from './endpoint-import';
import { EndpointRowComponent } from './endpoint-row';
import { ImportPanelComponent } from './import-panel';

/** More than these open at once would hide each other. */
const MOST_OPENED = 3;

/** What the API can do: each endpoint becomes an action. */
@Component({
  selector: 'qx-endpoints-tab',
  imports: [EndpointRowComponent, IconComponent, ImportPanelComponent],
  templateUrl: './endpoints-tab.html',
  styleUrls: ['../editor-tab.css', './endpoints-tab.css'],
})
export class EndpointsTabComponent {
  private readonly editor = inject(ConnectorEditor);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  protected readonly import = inject(EndpointImport);

  readonly draft = input.required<ConnectorDraft>();
  /** The endpoints that show all of themselves. */
  protected readonly expanded = signal<ReadonlySet<string>>(new Set());

  protected expand(id: string, isExpanded: boolean): void {
    this.expanded.update((ids) => {
      const others = [...ids].filter((each) => each !== id);
      return new Set(isExpanded ? [...others, id] : others);
    });
  }

  protected add(): void {
    const endpoint = newEndpoint(this.draft().endpoints);
    this.editor.edit((draft) => void draft.endpoints.push(endpoint));
    this.expand(endpoint.id, true);
    this.goToRow(Infinity);
  }

  protected change(index: number, change: Change<DraftEndpoint>): void {
    this.editor.edit((draft) => {
      const endpoint = draft.endpoints[index];
      if (endpoint) change(endpoint);
    });
  }

  protected remove(index: number): void {
    this.editor.edit((draft) => void draft.endpoints.splice(index, 1));
    this.goToRow(index);
  }

  protected showImported(added: readonly DraftEndpoint[]): void {
    const opened = added.length > MOST_OPENED ? [] : added;
    this.expanded.set(new Set(opened.map(({ id }) => id)));
    this.goToRow(this.draft().endpoints.length - added.length);
  }

  /** Or to the last one there is. */
  private goToRow(index: number): void {
    const focus = () => {
      const rows = [...this.element.querySelectorAll<HTMLElement>('.head')];
      rows[Math.min(index, rows.length - 1)]?.focus();
    };
    afterNextRender({ read: focus }, { injector: this.injector });
  }
}
