/*
 * Renders the form where the user picks a database connection, browses its tables and writes the
 * query. The state lives in the wizard's sql; this component turns it into options and labels and
 * passes clicks and typing back. The table section appears once a connection is chosen, its button
 * calls loadTables, and a click on a table calls useTable, which may rewrite the query field.
 * Typing goes straight into customSqlQuery, the same signal that a chosen table fills. While no
 * connection is listed, a loader or the offers to add one take the place of the form.
 */
import { Component, computed, inject } from '@angular/core';

import { qualifiedName } from '#shared/data-sources/identifiers';

import { IconComponent } from '../../../../../kit/icon/icon';
import { SelectComponent } from '../../../../../kit/select/select';
import { FieldErrorComponent } from '../../../../../kit/small/field-error';
import { LoaderComponent } from '../../../../../kit/small/loader';
import { WidgetWizard } from './widget-wizard';

/** Chooses a database, and writes the query that reads from it. */
@Component({
  selector: 'qx-wizard-sql-source',
  imports: [FieldErrorComponent, IconComponent, LoaderComponent, SelectComponent],
  template: `
    @if (sql.databaseConnections().length === 0) {
      @if (sql.loadingConnections()) {
        <qx-loader />
      } @else {
        <div class="empty">
          <h4>No database connections yet</h4>
          <p>
            Add a PostgreSQL, MySQL/MariaDB, Oracle, SQL Server, or SQLite connection right here,
            then pick its tables. A connection is configured once and shared by every dashboard,
            workflow and app.
          </p>
          <div class="beside">
            <button type="button" class="qx-button" (click)="sql.addDatabaseConnection()">
              Add a database
            </button>
            <button
              type="button"
              class="qx-button"
              [attr.aria-disabled]="wizard.installingSamples()"
              (click)="wizard.installSamples()"
            >
              @if (wizard.installingSamples()) {
                <qx-icon name="loader" class="qx-spin" [size]="14" />Installing…
              } @else {
                Install sample database
              }
            </button>
          </div>
        </div>
      }
    } @else {
      <div class="qx-field">
        <div class="beside">
          <span class="qx-label" id="wizard-connection">Database Connection</span>
          <button
            type="button"
            class="qx-button qx-button-ghost qx-button-small"
            (click)="sql.addDatabaseConnection()"
          >
            + New connection
          </button>
        </div>
        <qx-select
          ariaLabelledBy="wizard-connection"
          placeholder="Select a database…"
          [options]="connections()"
          [value]="sql.selectedConnectionId() || null"
          (valueChange)="$event && sql.chooseConnection($event)"
        />
      </div>
      @if (sql.selectedConnectionId()) {
        <div class="qx-field">
          <div class="beside">
            <span class="qx-label">Tables</span>
            <button
              type="button"
              class="qx-button qx-button-small"
              [attr.aria-disabled]="sql.loadingTables()"
              (click)="sql.loadTables()"
            >
              {{ tablesLabel() }}
            </button>
          </div>
          <qx-field-error [message]="sql.tablesError()" />
          @if (sql.connectionTables().length > 0) {
            <div class="tables" role="group" aria-label="Tables">
              @for (table of sql.connectionTables(); track tableName(table)) {
                <button
                  type="button"
                  class="qx-button qx-button-small"
                  (click)="sql.useTable(table)"
                >
                  {{ tableName(table) }}
                </button>
              }
            </div>
          }
        </div>
      }
      <label class="qx-field">
        <span class="qx-label">SQL Query (Read-Only SELECT)</span>
        <textarea
          #query
          class="qx-input qx-mono"
          rows="7"
          spellcheck="false"
          [value]="sql.customSqlQuery()"
          (input)="sql.customSqlQuery.set(query.value)"
        ></textarea>
        <span class="qx-hint">
          Only SELECT queries run. Template variables like
          <code class="qx-mono">{{ '{{ filters.status }}' }}</code> are resolved before execution.
        </span>
      </label>
    }
  `,
  styleUrl: './source.css',
  styles: `
    .tables {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-1);
      max-height: 9rem;
      overflow: auto;
    }
  `,
})
export class SqlSourceComponent {
  /**
   * The dialog provides this instance, so the connection and the query stay with the dialog, not
   * with this component.
   */
  protected readonly wizard = inject(WidgetWizard);
  protected readonly sql = this.wizard.sql;
  /**
   * Serves both as the label of a table's button and as its track key in the list, so two listed
   * tables should not share the same result.
   */
  protected readonly tableName = qualifiedName;

  /**
   * The id is the value that chooseConnection receives, and the name is what the user sees. A
   * connection added through the editor joins the options as well, since they are recomputed when
   * the list changes.
   */
  protected readonly connections = computed(() =>
    this.sql.databaseConnections().map(({ id, name }) => ({ value: id, label: name })),
  );
  /**
   * Loading comes first, as a refresh keeps the old tables on show while it runs. Otherwise the
   * number of tables decides: with 4 loaded the button reads "Refresh", with 0 it reads "Browse
   * tables", be it before the first read, after a failed one or after one that found none.
   */
  protected readonly tablesLabel = computed(() => {
    if (this.sql.loadingTables()) return 'Loading…';
    return this.sql.connectionTables().length > 0 ? 'Refresh' : 'Browse tables';
  });
}
