/*
 * Holds the database connection and the SQL text of a new widget, and turns them into its data
 * source. A connection comes first: choosing one clears the tables of the last, loadTables reads
 * the new ones, and useTable writes a SELECT for one of them into the query. Only the latest
 * request for tables may change the state, so a slow answer for an earlier connection is dropped.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { WidgetDataSource } from '#shared/dashboards/definition';
import { qualifiedName, quoteDatabaseIdentifier } from '#shared/data-sources/identifiers';
import type { DatabaseConnection, DatabaseTable } from '#shared/records/data-source';
import { databaseConnectorId } from '#shared/steps/database/database-connector';

import { ConfirmService } from '../../../../../kit/confirm/confirm';
import { failureText } from '../../../../../services/failure-text';
import { IpcClient } from '../../../../../services/ipc-client';
import { LatestRequest } from '../../../../../services/latest-request';
import { openDatabaseConnectionEditor } from '../../../../integrations/databases/open-connection-editor';

/** Stands in the field until the user writes a query or chooses a table. */
const STARTER_QUERY = 'SELECT * FROM ';

/** The database query that a new widget runs. */
@Injectable()
export class SqlChoice {
  private readonly ipc = inject(IpcClient);
  private readonly dialog = inject(Dialog);
  private readonly confirmations = inject(ConfirmService);
  private readonly tablesRequest = new LatestRequest();

  readonly databaseConnections = signal<readonly DatabaseConnection[]>([]);
  readonly loadingConnections = signal(false);
  readonly selectedConnectionId = signal('');
  readonly customSqlQuery = signal(STARTER_QUERY);
  readonly connectionTables = signal<readonly DatabaseTable[]>([]);
  readonly loadingTables = signal(false);
  readonly tablesError = signal('');

  readonly hasQuery = computed(() => {
    const query = this.customSqlQuery().trim();
    // The starter is compared trimmed, since the query has lost its trailing space by now.
    return query !== '' && query !== STARTER_QUERY.trim();
  });

  async loadDatabaseConnections(): Promise<void> {
    this.loadingConnections.set(true);
    // A failed request counts as no connections.
    const connections = await this.ipc.invoke(IPC.dataSources.list).catch(() => []);
    this.databaseConnections.set(connections);
    const [only, ...others] = connections;
    // Chosen for the user only if it is the sole connection; with two or more the choice is left
    // open.
    if (!this.selectedConnectionId() && only && others.length === 0) {
      this.chooseConnection(only.id);
    }
    this.loadingConnections.set(false);
  }

  async addDatabaseConnection(): Promise<void> {
    const added = await openDatabaseConnectionEditor(this.dialog);
    // Nothing changes when the editor closes without a connection.
    if (!added) return;
    this.databaseConnections.update((connections) => [...connections, added]);
    this.chooseConnection(added.id);
  }

  chooseConnection(id: string): void {
    this.selectedConnectionId.set(id);
    this.connectionTables.set([]);
    this.tablesError.set('');
    // The tables of another database come too late.
    this.tablesRequest.begin();
    // The request just overtaken no longer clears this flag itself.
    this.loadingTables.set(false);
  }

  async loadTables(): Promise<void> {
    const connectionId = this.selectedConnectionId();
    // The button is marked with aria-disabled, which still lets clicks through, so a second click
    // while loading is stopped here.
    if (!connectionId || this.loadingTables()) return;
    const isLatest = this.tablesRequest.begin();
    this.loadingTables.set(true);
    this.tablesError.set('');
    try {
      const tables = await this.ipc.invoke(IPC.dataSources.introspect, { connectionId });
      if (!isLatest()) return;
      this.connectionTables.set(tables);
      if (tables.length === 0) this.tablesError.set('This database reports no tables.');
    } catch (error) {
      // A late failure must not put its message under another connection.
      if (!isLatest()) return;
      this.connectionTables.set([]);
      this.tablesError.set(failureText(error, 'The tables could not be read.'));
    }
    this.loadingTables.set(false);
  }

  async useTable(table: DatabaseTable): Promise<void> {
    const connection = this.databaseConnections().find(
      ({ id }) => id === this.selectedConnectionId(),
    );
    if (!connection) {
      this.tablesError.set('Select a database connection before choosing a table.');
      return;
    }
    const name = qualifiedName(table);
    let quoted: string;
    try {
      // Quoting depends on the engine and may throw; then the query stays as it is.
      quoted = quoteDatabaseIdentifier(connection.engine, name);
    } catch {
      this.tablesError.set(`“${name}” has an unusual name. Write the query for it yourself.`);
      return;
    }
    // An empty field or the bare starter is replaced without asking. A SELECT from an earlier
    // table counts as a query, so choosing a second table asks first.
    const mayReplace =
      !this.hasQuery() ||
      (await this.confirmations.confirm({
        title: 'Replace query',
        message: `Replace the query you have written with a SELECT from "${name}"?`,
        confirmText: 'Replace',
      }));
    if (mayReplace) this.customSqlQuery.set(`SELECT * FROM ${quoted}`);
  }

  dataSource(): WidgetDataSource {
    const id = this.selectedConnectionId();
    // Without a chosen connection this stays empty, and connectionId is left out below.
    const connectorId = id && databaseConnectorId(id);
    return {
      sourceType: 'sql',
      connectorId,
      operation: 'query',
      parameters: {},
      sqlQuery: this.customSqlQuery().trim(),
      ...(connectorId && { connectionId: connectorId }),
    };
  }
}
