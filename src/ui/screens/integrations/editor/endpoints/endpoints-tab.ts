import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  signal,
} from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { ListPages } from '../../../../kit/list/list-pages';
import { PaginationComponent } from '../../../../kit/pagination/pagination';
import { SearchFieldComponent } from '../../../../kit/small/search-field';
import type { Change } from '../../../../services/editing/record-editing';
import { type DraftEndpoint, newEndpoint } from '../connector-draft';
import { ConnectorEditor } from '../connector-editor';
import { EndpointImport } from './endpoint-import';
import { EndpointRowComponent } from './endpoint-row';
import { ImportPanelComponent } from './import-panel';

/** More than these open at once would hide each other. */
const MOST_OPENED = 3;

/** A description may bring thousands of endpoints. */
const PAGE_SIZE = 50;

/** What the API can do: each endpoint becomes an action. */
@Component({
  selector: 'qx-endpoints-tab',
  imports: [
    EndpointRowComponent,
    IconComponent,
    ImportPanelComponent,
    PaginationComponent,
    SearchFieldComponent,
  ],
  templateUrl: './endpoints-tab.html',
  styleUrls: ['../editor-tab.css', './endpoints-tab.css'],
})
export class EndpointsTabComponent {
  private readonly editor = inject(ConnectorEditor);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  protected readonly import = inject(EndpointImport);

  protected readonly endpoints = computed(() => this.editor.draft()?.endpoints ?? []);
  /** The endpoints that show all of themselves. */
  protected readonly expanded = signal<ReadonlySet<string>>(new Set());

  protected readonly search = signal('');
  protected readonly isLong = computed(() => this.endpoints().length > PAGE_SIZE);
  /** With their places in the draft. An open one stays while its name is written. */
  protected readonly found = computed(() => {
    const term = this.isLong() ? this.search().trim().toLowerCase() : '';
    return this.endpoints()
      .map((endpoint, index) => ({ endpoint, index }))
      .filter(
        ({ endpoint: { id, name, method, path } }) =>
          `${method} ${path} ${name}`.toLowerCase().includes(term) || this.expanded().has(id),
      );
  });
  protected readonly pages = new ListPages(this.found, PAGE_SIZE);

  protected searchFor(text: string): void {
    this.search.set(text);
    this.expanded.set(new Set());
    this.pages.goTo(1);
  }

  protected expand(id: string, isExpanded: boolean): void {
    this.expanded.update((ids) => {
      const others = [...ids].filter((each) => each !== id);
      return new Set(isExpanded ? [...others, id] : others);
    });
  }

  protected add(): void {
    const endpoint = newEndpoint(this.endpoints());
    this.editor.edit((draft) => void draft.endpoints.push(endpoint));
    this.expand(endpoint.id, true);
    this.search.set('');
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
    this.search.set('');
    this.goToRow(this.endpoints().length - added.length);
  }

  /** To the endpoint at a place in the draft, or to the last one before it that shows. */
  private goToRow(place: number): void {
    const found = this.found();
    const row = Math.max(
      0,
      found.findLastIndex(({ index }) => index <= place),
    );
    this.pages.goTo(Math.floor(row / this.pages.size()) + 1);
    const focus = () => {
      const rows = [...this.element.querySelectorAll<HTMLElement>('.head')];
      rows[row % this.pages.size()]?.focus();
    };
    afterNextRender({ read: focus }, { injector: this.injector });
  }
}
