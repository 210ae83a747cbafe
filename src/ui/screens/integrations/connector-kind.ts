import type { Type } from '@angular/core';

import type { ConnectorUsage } from '#shared/connectors/connector-references';

import { Collection } from '../../kit/collection/collection';
import type { CollectionFilters } from '../../kit/collection/filters';
import type { RecordAction, RecordActions } from '../../kit/collection/record-actions';
import type { IconName } from '../../kit/icon/icons';

/** A kind of connector: what the page says about it, and the list that knows its records. */
export interface ConnectorKind {
  /** As addresses name it: `/integrations?kind=api`. */
  readonly id: string;
  readonly icon: IconName;
  /** All of them: "APIs". */
  readonly label: string;
  /** What they are for, in a sentence. */
  readonly purpose: string;
  readonly addLabel: string;
  /** Its connectors can be narrowed to one of their groups. */
  readonly hasGroups?: boolean;
  /** What stands in place of the first one. */
  readonly none: {
    readonly title: string;
    readonly message: string;
    readonly actionLabel: string;
    /** Some are ready-made. */
    readonly galleryLabel?: string;
  };
  readonly list: Type<ConnectorList>;
}

export type ConnectorTone = 'danger' | 'muted' | 'ok' | 'warn';

/** A connector as its card shows it, whatever its kind. */
export interface ConnectorEntry {
  readonly id: string;
  readonly name: string;
  /** What it is among its kind: the category of an API, the engine of a database. */
  readonly group: string;
  /** Marks its group. */
  readonly color?: string;
  readonly status: { readonly label: string; readonly tone: ConnectorTone };
  /** What it is, or where it leads. */
  readonly text: string;
  /** What a test or its state says, and what mends it. */
  readonly remark?: {
    readonly text: string;
    readonly tone: ConnectorTone;
    readonly hint?: string;
    readonly mend?: { readonly label: string; run(): unknown };
  };
  /** Who made it, if it was installed. */
  readonly origin?: { readonly text: string; readonly hint: string };
  readonly facts: readonly {
    readonly label: string;
    readonly value: string;
    readonly hint?: string;
  }[];
  /** Undefined until it is known. */
  readonly usages?: readonly ConnectorUsage[];
  /** Beside its usages, the one thing that is done often. */
  readonly action?: {
    readonly label: string;
    readonly icon: IconName;
    readonly isRunning: boolean;
    run(): unknown;
  };
  /** All that a search looks through. */
  readonly searchText: string;
}

type FilterName = 'search' | 'group';

export const CONNECTOR_FILTERS: CollectionFilters<ConnectorEntry, FilterName> = {
  search: { kind: 'search', label: 'Search connectors', text: ({ searchText }) => searchText },
  group: {
    kind: 'choice',
    label: 'Category',
    all: 'All categories',
    options: [],
    matches: ({ group }, choice) => group === choice,
  },
};

/** The connectors of one kind, and what can be done with them. The page provides one for each kind. */
export abstract class ConnectorList
  extends Collection<ConnectorEntry, FilterName>
  implements RecordActions<ConnectorEntry>
{
  /** Opens the editor for a new one. */
  abstract create(): unknown;
  abstract open(entry: ConnectorEntry): unknown;
  abstract menuItems(entry: ConnectorEntry): readonly RecordAction[];

  /** Nothing is ticked here. */
  removeSelected(): void {}
}
