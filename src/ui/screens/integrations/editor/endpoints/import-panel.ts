import { Component, ElementRef, afterNextRender, computed, inject, output } from '@angular/core';

import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import type { DraftEndpoint } from '../connector-draft';
import { EndpointImport } from './endpoint-import';

const PERMISSIONS = [
  { id: 'read', label: 'read' },
  { id: 'write', label: 'change data' },
  { id: 'destructive', label: 'delete data' },
] as const;

/** Takes endpoints from an API's own description. */
@Component({
  selector: 'qx-import-panel',
  imports: [IconButtonComponent],
  host: { class: 'qx-card', role: 'group', 'aria-label': 'Import endpoints from spec' },
  templateUrl: './import-panel.html',
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-4);
    }

    header,
    footer,
    .choices {
      display: flex;
      flex-wrap: wrap;
      align-items: start;
      gap: var(--qx-space-2);
    }

    header > div {
      flex: 1;
    }

    header p {
      color: var(--qx-text-muted);
    }

    .choices {
      gap: var(--qx-space-2) var(--qx-space-8);
    }

    .choices > div {
      display: flex;
      align-items: center;
      gap: var(--qx-space-1);
    }

    .choices .qx-label {
      margin-inline-end: var(--qx-space-2);
    }

    footer {
      align-items: center;
      justify-content: flex-end;
    }

    footer div {
      flex: 1;
    }

    .import {
      min-width: 9.5rem;
    }
  `,
})
export class ImportPanelComponent {
  protected readonly import = inject(EndpointImport);
  readonly imported = output<readonly DraftEndpoint[]>();

  protected readonly formats = [
    { id: 'openapi', label: 'OpenAPI / Swagger' },
    { id: 'postman', label: 'Postman Collection' },
  ] as const;
  protected readonly modes = [
    { id: 'url', label: 'From URL' },
    { id: 'paste', label: 'Paste text' },
  ] as const;
  protected readonly documentName = computed(() =>
    this.import.format() === 'postman' ? 'Postman collection' : 'OpenAPI / Swagger',
  );

  /** What the endpoints may do: "8 read, 2 delete data." */
  protected readonly permissions = computed(() => {
    const counts = this.import.found()?.permissions;
    const parts = PERMISSIONS.flatMap(({ id, label }) =>
      counts?.[id] ? `${counts[id]} ${label}` : [],
    );
    return parts.length > 0 ? `${parts.join(', ')}.` : '';
  });

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // The button that led here may have gone with its tab.
    afterNextRender(() => {
      if (document.activeElement === document.body) element.querySelector('input')?.focus();
    });
  }

  protected async run(): Promise<void> {
    const added = await this.import.run();
    if (added.length > 0) this.imported.emit(added);
  }
}
