/*
 * Edits where the widget gets its records: the kind of source, the integration and its operation,
 * the database connection, the parameters and the shape of the answer. What is shown is computed
 * from the source in the WidgetDraft and from the lists in SettingsChoices, and the choose methods
 * write back to that draft. Parameters and column names are also held as the user wrote them,
 * since their written form can contain more than the draft can store. Testing passes to
 * SourceSample, which detects the fields.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject, output } from '@angular/core';
import { RouterLink } from '@angular/router';

import { resolveInstalledConnectorId } from '#shared/connectors/connector-reference';
import type { WidgetDataSource } from '#shared/dashboards/definition';
import { valueText } from '#shared/dashboards/record-value';
import {
  connectionIdFromConnector,
  databaseConnectorId,
} from '#shared/steps/database/database-connector';

import { IconComponent } from '../../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../../kit/select/select';
import type { SelectOption } from '../../../../../kit/select/select-option';
import { FieldErrorComponent } from '../../../../../kit/small/field-error';
import { openDatabaseConnectionEditor } from '../../../../integrations/databases/open-connection-editor';
import {
  argumentsFor,
  findOperation,
  isForWidgets,
  operationOption,
  operationsOf,
} from '../api-operations';
import { type WrittenForm, typed } from '../typed';
import { SettingsChoices } from './settings-choices';
import { SourceSample } from './source-sample';
import { WidgetDraft } from './widget-draft';

const KINDS = [
  { value: 'internal', label: 'Orvane’s own records' },
  { value: 'api', label: 'API connector' },
  { value: 'sql', label: 'SQL database' },
  { value: 'mcp', label: 'MCP server' },
  { value: 'json', label: 'JSON' },
];

const ENTITIES = [
  { value: 'tasks', label: 'Tasks & Executions' },
  { value: 'task_steps', label: 'Task Steps' },
  { value: 'projects', label: 'Projects & Specs' },
  { value: 'metrics', label: 'System Metrics' },
  { value: 'apps', label: 'Apps & Workflows' },
  { value: 'audit_events', label: 'Audit Events' },
  { value: 'schedules', label: 'Schedules & Cron' },
];

const JSON_MODES = [
  { value: 'url', label: 'REST API URL' },
  { value: 'raw', label: 'Raw JSON Data' },
  { value: 'file', label: 'Local JSON File' },
];

const RECORD_SHAPES: readonly SelectOption<'entries' | 'columns' | null>[] = [
  { value: null, label: 'A list of objects (automatic)' },
  { value: 'entries', label: 'A map — one row per key ({ USD: 0.27, … })' },
  { value: 'columns', label: 'Parallel lists — one row per index ({ time: [...], temp: [...] })' },
];

/**
 * One row of the parameter list. Rows can have an empty or a repeated name while the user is
 * typing, which the keys of an object cannot express.
 */
interface Parameter {
  readonly key: string;
  readonly value: unknown;
}

/** A row whose name is not there yet is no parameter yet. */
const PARAMETERS: WrittenForm<WidgetDataSource['parameters'], readonly Parameter[]> = {
  write: (parameters) => Object.entries(parameters).map(([key, value]) => ({ key, value })),
  // Keeps the rows that have a name and turns them into an object. Where a name occurs twice the
  // later row wins: a = 1, a nameless 2 and a = 3 become a = 3 alone.
  read: (rows) =>
    Object.fromEntries(rows.filter(({ key }) => key.trim()).map(({ key, value }) => [key, value])),
};

/**
 * Column names as one text: time and temp are written as "time, temp" and read back trimmed. Blank
 * text needs its own case, because splitting it would give a list with one empty name instead of
 * an empty list.
 */
const NAMES: WrittenForm<readonly string[], string> = {
  write: (names) => names.join(', '),
  read: (text) => (text.trim() ? text.split(',').map((name) => name.trim()) : []),
};

/** Where the widget reads its records. */
@Component({
  selector: 'qx-widget-data-tab',
  imports: [FieldErrorComponent, IconButtonComponent, IconComponent, RouterLink, SelectComponent],
  templateUrl: './data-tab.html',
  styleUrls: ['./settings-tab.css', './data-tab.css'],
})
export class DataTabComponent {
  protected readonly draft = inject(WidgetDraft);
  protected readonly sample = inject(SourceSample);
  protected readonly choices = inject(SettingsChoices);
  private readonly dialog = inject(Dialog);
  /** The user goes to another page. */
  readonly leave = output();

  protected readonly kinds = KINDS;
  protected readonly entities = ENTITIES;
  protected readonly jsonModes = JSON_MODES;
  protected readonly recordShapes = RECORD_SHAPES;
  protected readonly valueText = valueText;

  /** Other tables of Orvane's can be named too; what is left of another kind of source is none. */
  protected readonly otherEntity = computed(() => {
    // Only lower-case letters and underscores pass for a table name. An empty id, or one with a
    // digit, hyphen or capital, shows the prompt instead.
    const { connectorId } = this.draft.source();
    return /^[a-z_]+$/.test(connectorId) ? connectorId : 'Choose a table…';
  });
  protected readonly integrationOptions = computed(() =>
    this.choices.integrations().map(({ id, name }) => ({ value: id, label: name })),
  );
  /**
   * The draft's reference is matched with the installed integrations first, and everything below
   * works with the resulting id rather than the stored one.
   */
  protected readonly integrationId = computed(() =>
    resolveInstalledConnectorId(this.draft.source().connectorId, this.choices.integrations()),
  );
  /**
   * Holds the operations unfiltered. The options below leave out those that are not for widgets,
   * but a saved operation is still found among all of them.
   */
  private readonly operations = computed(() => {
    const id = this.integrationId();
    return operationsOf(this.choices.integrations().find((integration) => integration.id === id));
  });
  protected readonly operationOptions = computed(() =>
    this.operations().filter(isForWidgets).map(operationOption),
  );
  /**
   * Null when the saved name matches no operation, as right after another integration was chosen
   * and the name was emptied.
   */
  protected readonly operation = computed(
    () => findOperation(this.operations(), this.draft.source().operation)?.tool.name ?? null,
  );

  /**
   * The draft can hold the connection in its connector form, while the options use the plain id,
   * so it is converted back. An id that is not in that form is used as it stands.
   */
  protected readonly connectionId = computed(() => {
    const { connectionId = '' } = this.draft.source();
    return connectionIdFromConnector(connectionId) ?? connectionId;
  });
  /**
   * The entry with the empty value is there only while it describes the source: with a database
   * path it reads "SQLite file", and with neither path nor connection it is the own database. Once
   * a saved connection is set and there is no path, only saved connections are offered.
   */
  protected readonly connectionOptions = computed(() => {
    const { connectionId, databasePath } = this.draft.source();
    const own = { value: '', label: databasePath ? 'SQLite file' : 'Orvane’s own database' };
    const saved = this.choices.connections().map(({ id, name }) => ({ value: id, label: name }));
    return databasePath || !connectionId ? [own, ...saved] : saved;
  });

  protected readonly parameters = typed(() => this.draft.source().parameters, PARAMETERS);
  protected readonly columnNames = typed(() => this.draft.source().sheetColumns ?? [], NAMES);
  /** Open from the beginning where something is set, and then as the user wants it. */
  protected readonly hasShape = Boolean(
    this.draft.source().jsonPath ||
    this.draft.source().recordShape ||
    this.draft.source().sheetColumns?.length,
  );

  /**
   * Choosing the current integration again must change nothing, because what follows empties the
   * operation and its parameters. Those belong to the former integration and would make no sense
   * for another.
   */
  protected chooseIntegration(connectorId: string | null): void {
    if (!connectorId || connectorId === this.integrationId()) return;
    const name = this.choices.integrations().find(({ id }) => id === connectorId)?.name;
    this.draft.setSource({ connectorId, connectorName: name, operation: '', parameters: {} });
  }

  /**
   * An unknown or missing name leaves the draft alone, and so does the current one. Otherwise the
   * new arguments are worked out from the operation together with the parameters set so far.
   */
  protected chooseOperation(name: string | null): void {
    const operation = findOperation(this.operations(), name ?? '');
    if (!operation || name === this.operation()) return;
    const parameters = argumentsFor(operation, this.draft.source().parameters);
    this.draft.setSource({ operation: operation.tool.name, parameters });
  }

  /**
   * The counterpart of connectionId above: a plain id is stored in its connector form, and the
   * empty value of the own entry removes the connection.
   */
  protected chooseConnection(id: string | null): void {
    this.draft.setSource({ connectionId: id ? databaseConnectorId(id) : undefined });
  }

  protected async addConnection(): Promise<void> {
    const added = await openDatabaseConnectionEditor(this.dialog);
    if (!added) return;
    // The new connection joins the shared list, so that the select has an option for the id that
    // is chosen next. Leaving the dialog without one ends before this and changes nothing.
    this.choices.connections.update((connections) => [...connections, added]);
    this.chooseConnection(added.id);
  }

  protected setParameter(index: number, change: Partial<Parameter>): void {
    this.setParameters(
      this.parameters().map((row, position) => (position === index ? { ...row, ...change } : row)),
    );
  }

  /**
   * The rows are kept exactly as written and the draft gets only the named ones. If the rows were
   * rebuilt from the draft, a newly added one would vanish before its name could be typed.
   */
  protected setParameters(rows: readonly Parameter[]): void {
    this.parameters.set(rows);
    this.draft.setSource({ parameters: PARAMETERS.read(rows) });
  }

  /**
   * The text is stored next to the parsed names for the same reason: a comma or space just typed
   * at the end would otherwise be lost in reading and writing it back.
   */
  protected setColumnNames(text: string): void {
    this.columnNames.set(text);
    this.draft.setSource({ sheetColumns: NAMES.read(text) });
  }

  /**
   * A test that is still running is not started a second time.
   */
  protected test(): void {
    if (!this.sample.detecting()) void this.sample.detectFields();
  }
}
