/*
 * Holds the state of the connection dialog and does its work: editing, testing, saving and handing
 * over to the database designer. Edits go through set(), which also cancels a running test and
 * clears its outcome, so a result is not shown beside fields it was not made with. Tests and
 * failed saves both end in tell(), which turns an error into advice. A save closes the dialog with
 * the stored connection; for a new SQLite file it first creates the file and may open the
 * designer. Closing without a save gives null.
 */
import { Dialog, DialogRef, DIALOG_DATA } from '@angular/cdk/dialog';
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import { validateDatabaseConnectionFields } from '#shared/data-sources/connection-fields';
import type {
  DatabaseConnection,
  DatabaseConnectionInput,
  DatabaseEngine,
  DatabaseTest,
  DatabaseTlsMode,
} from '#shared/records/data-source';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { mayReplace } from '../../../services/editing/store-edits';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { type ConnectionFailureAdvice, explainDatabaseConnectionError } from './connection-advice';
import { openDatabaseDesigner } from './designer/open-designer';
import { DATABASE_DEFAULT_PORTS, defaultSslModeForHost } from './engines';
import type { ConnectionEditorData } from './open-connection-editor';

type FieldErrors = ReturnType<typeof validateDatabaseConnectionFields>;

type Outcome =
  | Extract<DatabaseTest, { ok: true }>
  | {
      readonly ok: false;
      readonly advice: ConnectionFailureAdvice;
      /** What the server said, where the advice does not say it. */
      readonly raw: string;
    };

/** The connection in the editor, as long as the dialog is open. */
@Injectable()
export class ConnectionDraft {
  private readonly ipc = inject(IpcClient);
  private readonly dialog = inject(Dialog);
  private readonly confirmations = inject(ConfirmService);
  private readonly window = inject<DialogRef<DatabaseConnection | null>>(DialogRef);
  private readonly opened = inject<ConnectionEditorData>(DIALOG_DATA);
  /**
   * True from the start if a mode was stored or suggested. Otherwise the mode follows the host
   * until the user picks one.
   */
  private sslTouched = Boolean(this.opened.connection ?? this.opened.suggestedSslMode);
  private runningTest: AbortController | undefined;
  /**
   * Read after an await, when the dialog may already be gone.
   */
  private isOpen = true;
  /**
   * The readOnly value from before a new SQLite file was chosen, to be put back when that choice
   * is left.
   */
  private accessBefore: boolean | undefined = true;

  /** The connection as it is saved. */
  private saved = this.opened.connection;
  readonly form = signal(formOf(this.opened));
  readonly sqliteMode = signal<'new' | 'existing'>(this.saved ? 'existing' : 'new');
  /** Where a new file goes. Empty for the usual folder. */
  readonly newFilePath = signal('');
  /** What a new database is for, if an agent is to design it. */
  readonly aiPrompt = signal('');

  readonly saving = signal(false);
  readonly testing = signal(false);
  /** Of the last test, or of a save that failed. */
  readonly outcome = signal<Outcome | null>(null);
  readonly showAllErrors = signal(false);

  readonly creatingSqlite = computed(
    () => this.form().engine === 'sqlite' && !this.saved && this.sqliteMode() === 'new',
  );
  /**
   * A new file needs no path, since an empty one means the usual folder, so that one error is
   * dropped while creating.
   */
  private readonly fieldErrors = computed((): FieldErrors => {
    const { filePath, ...others } = validateDatabaseConnectionFields(this.form());
    return this.creatingSqlite() || !filePath ? others : { ...others, filePath };
  });
  readonly isValid = computed(() => Object.keys(this.fieldErrors()).length === 0);
  readonly shownErrors = computed((): FieldErrors =>
    this.showAllErrors() ? this.fieldErrors() : {},
  );

  /** The stored password goes to the server and user that it was entered for, and to no other. */
  readonly keepsPassword = computed(() => {
    const { saved } = this;
    const form = this.form();
    // Compared as text, with a missing value equal to an empty one: a stored port 5432 matches
    // 5432 in the form, and " admin " matches "admin" once trimmed. Any one difference means the
    // password has to be entered again.
    const same = (['engine', 'host', 'port', 'username'] as const).every(
      (field) => String(saved?.[field] ?? '') === String(form[field] ?? '').trim(),
    );
    return Boolean(saved?.hasPassword) && same;
  });

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.isOpen = false;
      this.runningTest?.abort();
    });
  }

  set(change: Partial<DatabaseConnectionInput>): void {
    // Undefined here leaves the mode alone, as the spread below then adds nothing. An empty host
    // still counts as a change of host.
    const sslMode =
      change.host === undefined || this.sslTouched ? undefined : defaultSslModeForHost(change.host);
    this.form.update((form) => ({ ...form, ...change, ...(sslMode && { sslMode }) }));
    // What was tested is not what stands there now.
    this.runningTest?.abort();
    this.outcome.set(null);
  }

  chooseEngine(engine: DatabaseEngine): void {
    this.keepingAccess(() => this.set({ engine, port: DATABASE_DEFAULT_PORTS[engine] }));
  }

  chooseSqliteMode(mode: 'new' | 'existing'): void {
    this.keepingAccess(() => this.sqliteMode.set(mode));
  }

  /** A new file is there to be written to. Whoever only looked at that choice has the access of before. */
  private keepingAccess(choose: () => void): void {
    // Compares before and after the choice. From a read-only Postgres draft to a new SQLite file:
    // accessBefore becomes true and readOnly false. Back to Postgres: readOnly is true again.
    // Where the state of creating stays the same, the empty change still clears the last outcome.
    const wasNew = this.creatingSqlite();
    const { readOnly } = this.form();
    choose();
    const isNew = this.creatingSqlite();
    if (isNew && !wasNew) this.accessBefore = readOnly;
    this.set(isNew === wasNew ? {} : { readOnly: isNew ? false : this.accessBefore });
  }

  chooseSslMode(sslMode: DatabaseTlsMode): void {
    this.sslTouched = true;
    this.set({ sslMode });
  }

  async browse(): Promise<void> {
    const path = await this.pick(() => this.ipc.invoke(IPC.dataSources.pickFile));
    if (!path) return;
    const fileName = path.split(/[/\\]/).at(-1) ?? '';
    // A name already given is kept. Otherwise the last extension is cut off: "sales.db" gives
    // "sales", "a.b.db" gives "a.b", while ".db" stays whole because its dot comes first.
    const name = this.form().name.trim() ? this.form().name : fileName.replace(/(?!^)\.[^.]*$/, '');
    this.set({ filePath: path, name });
  }

  async chooseNewFile(): Promise<void> {
    const name = this.form().name.trim();
    const path = await this.pick(() =>
      this.ipc.invoke(IPC.dataSources.pickSaveFile, name ? { name } : {}),
    );
    if (path) this.newFilePath.set(path);
  }

  async test(): Promise<void> {
    // Set before the check, so that a refused test shows what is wrong.
    this.showAllErrors.set(true);
    if (!this.isValid() || this.testing() || this.saving()) return;
    const running = new AbortController();
    this.runningTest = running;
    this.testing.set(true);
    this.outcome.set(null);
    try {
      const config = this.payload();
      const test = await this.ipc.invoke(IPC.dataSources.test, { config }, running.signal);
      // An edit during the test aborts it; an answer or error that still arrives belongs to the
      // old fields and is dropped. The testing flag falls only once the call has ended.
      if (!running.signal.aborted) this.tell(test);
    } catch (error) {
      if (!running.signal.aborted) this.fail(error);
    } finally {
      this.testing.set(false);
    }
  }

  async save(): Promise<void> {
    this.showAllErrors.set(true);
    if (!this.isValid() || this.saving()) return;
    this.saving.set(true);
    this.outcome.set(null);
    try {
      // If the user declines, the dialog stays open with its fields, and the finally block ends
      // the saving state.
      if (!(await this.mayReplaceStored())) return;
      const connection = this.creatingSqlite()
        ? await this.createSqlite()
        : await this.ipc.invoke(IPC.dataSources.upsert, this.payload());
      this.window.close(connection);
    } catch (error) {
      this.fail(error);
    } finally {
      this.saving.set(false);
    }
  }

  /** For the connection as it is saved, whatever stands in the fields. */
  async updateWithAi(): Promise<void> {
    const { saved } = this;
    if (!saved || this.saving()) return;
    const result = await openDatabaseDesigner(this.dialog, {
      connection: saved,
      mode: 'update',
      onWritable: (connection) => {
        // Must come before set(): saved is a plain field, so the values computed from it are
        // worked out anew only because the form signal changes next.
        this.saved = connection;
        this.set({ readOnly: false });
      },
    });
    // Read from the field again, not from the constant above, since onWritable may have replaced
    // it meanwhile.
    if (result) this.window.close(this.saved);
  }

  close(): void {
    this.window.close(null);
  }

  /** Another window may have stored something else since the connection was listed here. */
  private async mayReplaceStored(): Promise<boolean> {
    // A new connection has nothing stored, and one no longer found has nothing to overwrite: both
    // pass. So does an equal updatedAt. Only a differing one leads to the question.
    const { saved } = this;
    const now = saved && (await this.ipc.invoke(IPC.dataSources.get, { id: saved.id }));
    if (!now || now.updatedAt === saved.updatedAt) return true;
    return mayReplace(this.confirmations, now.name);
  }

  private async createSqlite(): Promise<DatabaseConnection> {
    const filePath = this.newFilePath();
    const connection = await this.ipc.invoke(IPC.dataSources.createSqlite, {
      name: this.form().name.trim(),
      ...(filePath && { filePath }),
    });
    const prompt = this.aiPrompt().trim();
    // The file exists by now, whatever becomes of the design. The save waits for the designer to
    // close, and its result does not change which connection is returned.
    if (prompt && this.isOpen) {
      await openDatabaseDesigner(this.dialog, { connection, mode: 'create', prompt });
    }
    return connection;
  }

  /** A choice that was left, or could not be made, changes nothing. */
  private async pick(ask: () => Promise<{ readonly path: string | null }>): Promise<string | null> {
    try {
      return (await ask()).path;
    } catch {
      return null;
    }
  }

  private payload(): DatabaseConnectionInput {
    // An empty password is left out instead of sent as empty, and so is a port that is missing or
    // NaN, as a number field gives for text it cannot read.
    const { password, port, ...fields } = this.form();
    return {
      ...fields,
      ...(password && { password }),
      ...(typeof port === 'number' && !Number.isNaN(port) && { port }),
    };
  }

  private fail(error: unknown): void {
    this.tell({ ok: false, error: failureText(error, ''), latencyMs: 0 });
  }

  private tell(test: DatabaseTest): void {
    if (test.ok) {
      this.outcome.set(test);
      return;
    }
    const advice = explainDatabaseConnectionError(test.error, this.form());
    // Advice that merely repeats the error leaves raw empty, so the same sentence is not kept
    // twice.
    const raw = advice.message === test.error ? '' : test.error;
    this.outcome.set({ ok: false, advice, raw });
  }
}

function formOf({ connection, suggestedSslMode }: ConnectionEditorData): DatabaseConnectionInput {
  if (!connection) {
    return {
      name: '',
      engine: 'postgres',
      port: DATABASE_DEFAULT_PORTS.postgres,
      sslMode: suggestedSslMode ?? 'require',
      readOnly: true,
    };
  }
  // Takes off what the store adds, so that the rest can be sent back as input. For the mode, a
  // suggestion beats the stored one, and the stored one beats the usual.
  const { hasPassword: _, createdAt: __, updatedAt: ___, ...fields } = connection;
  // Without a mode, the engines do as this says. A file that becomes a server starts safe.
  const usual = ['postgres', 'mysql'].includes(fields.engine) ? 'disable' : 'require';
  return { ...fields, sslMode: suggestedSslMode ?? fields.sslMode ?? usual };
}
