/*
 * Turns the saved database connections into cards for a list page and carries out what the user
 * picks on them. The base class gets a computed list of entries, built from the signals of
 * DatabaseConnectors, so a finished test or reload redraws the cards without further calls. Edits
 * go through one private method that opens the editor, drops the outdated test and refreshes.
 * Removal goes through ConnectorRemoval and refreshes when that reports success. The plain
 * functions at the end work out a card's status, remark and facts, and reach back into the class
 * just through the edit callback they are handed.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, computed, inject } from '@angular/core';

import type { DatabaseConnection, DatabaseTest } from '#shared/records/data-source';
import { toolsForConnection } from '#shared/steps/database/database-connector';

import type { RecordAction } from '../../../kit/collection/record-actions';
import { ToastService } from '../../../services/toast';
import { CONNECTOR_FILTERS, type ConnectorEntry, ConnectorList } from '../connector-kind';
import { explainDatabaseConnectionError } from '../databases/connection-advice';
import { DATABASE_ENGINE_LABELS } from '../databases/engines';
import {
  type ConnectionEditorData,
  openDatabaseConnectionEditor,
} from '../databases/open-connection-editor';
import { ConnectorRemoval } from '../usages/connector-removal';
import { DatabaseConnectors } from './database-connectors';
import { databaseTarget } from './database-texts';

/** The databases that dashboards, workflows and apps query. */
@Injectable()
export class DatabaseConnectorList extends ConnectorList {
  private readonly connectors;
  private readonly removal = inject(ConnectorRemoval);
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);

  /**
   * The connectors are held in a local constant first, because a derived class cannot touch `this`
   * before super() has returned. The arrow that calls this.edit is merely created here and runs
   * when the user clicks the card's remedy, by which time the instance exists.
   */
  constructor() {
    const connectors = inject(DatabaseConnectors);
    super({
      noun: 'database',
      records: computed(() =>
        connectors
          .connections()
          .map((connection) => entryOf(connection, connectors, (data) => this.edit(data))),
      ),
      identify: ({ id }) => id,
      nameOf: ({ name }) => name,
      filters: CONNECTOR_FILTERS,
      load: () => connectors.load(),
    });
    this.connectors = connectors;
  }

  create(): Promise<void> {
    return this.edit();
  }

  /**
   * Looks the connection up by id at the moment of the call, so the editor gets the current record
   * and not what the card was drawn from. If the id is no longer listed, the result is undefined
   * and no editor opens.
   */
  open({ id }: Pick<ConnectorEntry, 'id'>): Promise<void> | undefined {
    const connection = this.connectors.connections().find((each) => each.id === id);
    return connection && this.edit({ connection });
  }

  /**
   * The test item runs the action of the card itself, so menu and button share one code path and
   * the guard in DatabaseConnectors.test against a second run for the same id.
   */
  menuItems(entry: ConnectorEntry): readonly RecordAction[] {
    return [
      { id: 'edit', label: 'Edit', icon: 'edit', keys: 'Enter', run: () => this.open(entry) },
      { id: 'test', label: 'Test', icon: 'bolt', run: () => entry.action?.run() },
      {
        id: 'delete',
        label: 'Delete',
        icon: 'trash',
        keys: 'Delete',
        danger: true,
        run: () => this.remove(entry),
      },
    ];
  }

  private async edit(data?: ConnectionEditorData): Promise<void> {
    await this.toasts.orTell('Editor not opened', async () => {
      const saved = await openDatabaseConnectionEditor(this.dialog, data);
      // The kept result belongs to the settings before this save. Without dropping it, the card
      // would go on saying Connected or Failed about a configuration that no longer exists.
      if (saved) this.connectors.forgetTest(saved.id);
      // The designer that the editor opens saves by itself.
      await this.refresh();
    });
  }

  private async remove(entry: ConnectorEntry): Promise<void> {
    // Refreshes just when the removal went through, so a cancelled one leaves the list as it is.
    if (await this.removal.remove('database', entry)) await this.refresh();
  }
}

type Edit = (data: ConnectionEditorData) => unknown;

/**
 * Runs inside the computed list, so the reads of tests, testing and usages here make the cards
 * depend on those signals. Read outside the computed, they would leave the cards stale.
 */
function entryOf(
  connection: DatabaseConnection,
  connectors: DatabaseConnectors,
  edit: Edit,
): ConnectorEntry {
  // An absent readOnly counts as read only: access is shown as Read & write for an explicit false
  // alone, and the number of actions follows the same rule.
  const { id, name, engine, readOnly, hasPassword } = connection;
  const target = databaseTarget(connection);
  const test = connectors.tests().get(id);
  const isTesting = connectors.testing().has(id);
  // Undefined until the usages have loaded, and then the card has no usages field at all. Once
  // they are there, a connection without an entry gets an empty list, which keeps "not known"
  // apart from "used nowhere".
  const usages = connectors.usages();
  const password = hasPassword ? 'Saved' : 'None';
  return {
    id,
    name,
    group: DATABASE_ENGINE_LABELS[engine],
    status: statusOf(test),
    text: target,
    ...(test && { remark: remarkOf(test, connection, edit) }),
    facts: [
      { label: 'Access', value: readOnly === false ? 'Read & write' : 'Read only' },
      { label: 'Actions', value: String(toolsForConnection(readOnly !== false).length) },
      { label: 'Password', value: engine === 'sqlite' ? 'Not needed' : password },
    ],
    ...(usages && { usages: usages[id] ?? [] }),
    action: {
      label: isTesting ? 'Testing…' : 'Test',
      icon: 'bolt',
      isRunning: isTesting,
      run: () => connectors.test(connection),
    },
    searchText: [name, DATABASE_ENGINE_LABELS[engine], target, 'database'].join(' '),
  };
}

function statusOf(test: DatabaseTest | undefined): ConnectorEntry['status'] {
  if (!test) return { label: 'Not tested', tone: 'ok' };
  return test.ok ? { label: 'Connected', tone: 'ok' } : { label: 'Failed', tone: 'danger' };
}

/**
 * Explains the last test below the card's text. A failure shows the worked-out advice, with the
 * raw error kept as the hint. The Fix button appears when the advice names an SSL mode, and opens
 * the editor with the connection and that mode.
 */
function remarkOf(
  test: DatabaseTest,
  connection: DatabaseConnection,
  edit: Edit,
): NonNullable<ConnectorEntry['remark']> {
  if (test.ok) {
    // A version of 16.2 and a latency of 12 give "16.2 · 12 ms". With an empty or absent version
    // the same test reads "Connected · 12 ms".
    return { text: `${test.serverVersion || 'Connected'} · ${test.latencyMs} ms`, tone: 'ok' };
  }
  const { message, suggestedSslMode } = explainDatabaseConnectionError(test.error, connection);
  return {
    text: message,
    tone: 'danger',
    hint: test.error,
    ...(suggestedSslMode && {
      mend: { label: 'Fix', run: () => edit({ connection, suggestedSslMode }) },
    }),
  };
}
