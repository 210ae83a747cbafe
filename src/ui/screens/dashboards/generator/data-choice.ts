/*
 * Offers three sources as radio cards, and a select of connections under them while "existing" is
 * chosen. The choice is not emitted: the component writes it into a signal that its opener passes
 * in and reads later. Connections are loaded once, on construction, and until there is at least
 * one, the card for an existing database stays disabled.
 */
import { Component, type WritableSignal, inject, input, signal } from '@angular/core';

import { IPC } from '#shared/channels';

import { IconComponent } from '../../../kit/icon/icon';
import type { IconName } from '../../../kit/icon/icons';
import { SelectComponent } from '../../../kit/select/select';
import type { SelectOption } from '../../../kit/select/select-option';
import { IpcClient } from '../../../services/ipc-client';

/** Where a dashboard that AI writes has its data from. */
export interface DataChoice {
  /**
   * Choosing a card writes a new object with the mode alone, so a connection picked before is
   * dropped. "existing" without a connectionId is therefore a normal state in between, which
   * whoever reads the choice has to handle.
   */
  readonly mode: 'new-database' | 'existing' | 'orvane';
  /** Of the database, when it is one that is there. */
  readonly connectionId?: string;
}

interface Source {
  /**
   * Also the key by which the template tracks the cards, so it has to differ from card to card.
   */
  readonly mode: DataChoice['mode'];
  readonly icon: IconName;
  readonly title: string;
  /**
   * Gives way to a note about missing connections while the card is disabled for lack of them.
   */
  readonly about: string;
}

/**
 * The cards appear in this order. A new mode needs an entry here and in the union type of
 * DataChoice.
 */
const SOURCES: readonly Source[] = [
  {
    mode: 'new-database',
    icon: 'database',
    title: 'Create a database for it',
    about: 'AI designs the tables and realistic sample data in a new SQLite database you own.',
  },
  {
    mode: 'existing',
    icon: 'table',
    title: 'Use an existing database',
    about: 'Widgets query one of your connections.',
  },
  {
    mode: 'orvane',
    icon: 'activity',
    title: 'Orvane data',
    about: 'Tasks, projects, runs and apps in this workspace.',
  },
];

/** Asks where the data comes from. */
@Component({
  selector: 'qx-data-choice',
  imports: [IconComponent, SelectComponent],
  template: `
    <fieldset>
      <legend class="qx-label">Where the data comes from</legend>
      @for (source of sources; track source.mode) {
        @let lacksConnections = source.mode === 'existing' && connections().length === 0;
        <label class="qx-card" [class.chosen]="choice()().mode === source.mode">
          <input
            type="radio"
            name="data-source"
            [disabled]="lacksConnections"
            [checked]="choice()().mode === source.mode"
            (change)="choice().set({ mode: source.mode })"
          />
          <qx-icon [name]="source.icon" [size]="16" />
          <strong>{{ source.title }}</strong>
          <span>{{ lacksConnections ? 'No database connections yet.' : source.about }}</span>
        </label>
      }
    </fieldset>
    @if (choice()().mode === 'existing') {
      <qx-select
        ariaLabel="Database connection"
        placeholder="Choose a connection…"
        [options]="connections()"
        [value]="choice()().connectionId ?? null"
        (valueChange)="choice().set({ mode: 'existing', connectionId: $event ?? undefined })"
      />
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-2);
    }

    fieldset {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(9.5rem, 1fr));
      gap: var(--qx-space-2);
      margin: 0;
      padding: 0;
      border: 0;
    }

    legend {
      margin-bottom: var(--qx-space-2);
      padding: 0;
    }

    label {
      position: relative;
      display: grid;
      grid-template-columns: auto 1fr;
      gap: var(--qx-space-1) var(--qx-space-2);
      align-items: center;
      align-content: start;
      padding: var(--qx-space-3);
      font-size: var(--qx-type-control);
      cursor: pointer;
    }

    label:has(:disabled) {
      opacity: 0.6;
      cursor: default;
    }

    label:has(:focus-visible) {
      outline: 2px solid var(--qx-focus);
      outline-offset: 1px;
    }

    .chosen {
      border-color: var(--qx-accent);
      background: var(--qx-selected);
    }

    .chosen qx-icon {
      color: var(--qx-accent);
    }

    input {
      position: absolute;
      opacity: 0;
    }

    strong {
      font-weight: 600;
    }

    span {
      grid-column: 1 / -1;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }
  `,
})
export class DataChoiceComponent {
  private readonly ipc = inject(IpcClient);

  /**
   * Holds a signal and not a value, hence the double call in the template: choice() reads the
   * input, and the second call reads the signal in it. Writing to that signal is how the opener
   * learns of a change. When the select reports null, connectionId becomes undefined, which counts
   * as not chosen.
   */
  readonly choice = input.required<WritableSignal<DataChoice>>();

  /**
   * Templates reach members of the class, not constants of the module.
   */
  protected readonly sources = SOURCES;
  /**
   * Empty before the answer and after a failed request alike, and the card looks the same in both
   * cases: disabled, with the note that there are no connections.
   */
  protected readonly connections = signal<readonly SelectOption<string>[]>([]);

  constructor() {
    // Without an answer, the other sources can be chosen.
    this.loadConnections().catch(() => undefined);
  }

  private async loadConnections(): Promise<void> {
    const connections = await this.ipc.invoke(IPC.dataSources.list);
    // The id becomes the value and so ends up as connectionId; the name is what the user sees. A
    // connection "c1" named "Shop" gives the value "c1" with the label "Shop".
    this.connections.set(connections.map(({ id, name }) => ({ value: id, label: name })));
  }
}
