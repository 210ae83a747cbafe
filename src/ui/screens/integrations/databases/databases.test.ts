/*
 * Tests the connection editor and the table designer through the page, as a user would meet them,
 * and the wording of connection errors directly. A fake bridge answers the channel calls and
 * records their payloads, so a test checks both the visible text and what was sent. The helpers
 * find controls by label in the whole document, because dialogs render in an overlay there. Each
 * action ends with settle, so the next step sees the updated page. Answers have to be registered
 * before the click that needs them.
 */
import { Dialog } from '@angular/cdk/dialog';
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import type { DatabaseConnection } from '#shared/records/data-source';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { agentRecord } from '../../agents/agents.fixture';
import { explainDatabaseConnectionError } from './connection-advice';
// The dialogs are loaded on demand, which takes its time on a busy machine.
import './connection-editor';
import './designer/database-designer';
import { type ConnectionEditorData, openDatabaseConnectionEditor } from './open-connection-editor';

/**
 * Read-only with a stored password, on which the tests of write permission and of the Unchanged
 * placeholder depend.
 */
const SHOP: DatabaseConnection = {
  id: 'shop',
  name: 'Shop',
  engine: 'postgres',
  host: 'db.internal',
  port: 5432,
  database: 'shop',
  username: 'reader',
  sslMode: 'require',
  readOnly: true,
  hasPassword: true,
  createdAt: '',
  updatedAt: '',
};

const KEY = { name: 'id', type: 'integer', nullable: false, primaryKey: true };
/**
 * tasks gains due_date alone, so its id must not count as added. notes is created whole, with the
 * 3 sample rows that the SQLite test waits for.
 */
const PLAN = {
  design: {
    summary: 'Tasks.',
    tables: [
      { name: 'tasks', columns: [KEY, { name: 'due_date', type: 'date', nullable: true }] },
      { name: 'notes', columns: [KEY, { name: 'note', type: 'text', nullable: true }] },
    ],
    sampleRows: {},
  },
  changes: [
    { kind: 'add-column', table: 'tasks', column: 'due_date', type: 'date' },
    { kind: 'create-table', table: 'notes', columns: 2, rows: 3 },
  ],
  notes: [],
};
const RESULT = { tablesCreated: ['notes'], columnsAdded: ['tasks.due_date'], rowsInserted: 14 };

describe('the editor of database connections', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // The first import on demand takes its time on a busy machine, even of what is there.
  beforeAll(async () => void (await import('./connection-editor')));
  // The upsert answer lays the sent fields over SHOP, so a saved connection reflects the payload
  // and takes the rest, such as createdAt, from there.
  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('provider:list', () => []);
    bridge.answer('dataSources:get', () => SHOP);
    bridge.answer('dataSources:upsert', (config) => ({ ...SHOP, ...Object(config) }));
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
  });
  // A dialog left open would stay in the document, where the label searches of the next test could
  // find it.
  afterEach(() => {
    TestBed.inject(Dialog).closeAll();
    bridge.remove();
  });

  // The timer lets pending promises and answers run first; whenStable then waits until Angular has
  // finished its own work.
  const settle = async () => {
    await new Promise((resolve) => setTimeout(resolve, 20));
    await TestBed.inject(ApplicationRef).whenStable();
  };
  // Returning the promise from an async function ties the two together, so awaiting open waits
  // until the dialog closes. Tests therefore leave it pending and call settle themselves before
  // they act.
  async function open(data?: ConnectionEditorData) {
    const closed = openDatabaseConnectionEditor(TestBed.inject(Dialog), data);
    await settle();
    return closed;
  }
  const text = () => document.querySelector('.cdk-overlay-container')?.textContent ?? '';
  // The last match wins, because a dialog opened on top of another comes later in the document.
  const labelled = (label: string) =>
    [...document.querySelectorAll('label')].findLast(({ textContent }) =>
      textContent.trim().startsWith(label),
    );
  // Goes through the control that the label belongs to, so a label that lost its field fails here
  // with its name.
  const field = (label: string) => {
    const control = labelled(label)?.control;
    if (control instanceof HTMLInputElement || control instanceof HTMLTextAreaElement) {
      return control;
    }
    throw new Error(`There is no field "${label}".`);
  };
  // Setting value from code fires no event, so the input event is sent by hand for the form to
  // notice.
  async function type(label: string, value: string) {
    field(label).value = value;
    field(label).dispatchEvent(new Event('input', { bubbles: true }));
    await settle();
  }
  // Falls back to a labelled control when no button has this text, which is how the engine choices
  // such as SQLite file are picked. A label that matches neither throws in field.
  async function click(label: string) {
    const button = [...document.querySelectorAll('button')].findLast(
      ({ textContent }) => textContent.trim() === label,
    );
    (button ?? field(label)).click();
    await settle();
  }
  // The latest save, or undefined when nothing was saved.
  const payload = () => bridge.payloadsOf('dataSources:upsert').at(-1);

  it('says what is missing only when it is asked to save', async () => {
    void open();
    await settle();
    expect(text()).not.toContain('Enter the database host.');
    await click('Add connection');
    expect(text()).toContain('Fix the highlighted fields to continue.');
    expect(text()).toContain('Enter the database host.');
    // A refused save moves the focus to a field that needs attention, here the empty name.
    expect(document.activeElement).toBe(field('Name'));
    expect(payload()).toBeUndefined();
  });

  it('chooses port and TLS by engine and host, until the user does', async () => {
    const saved = open();
    await settle();
    // Typed before the engine changes. After passing through SQLite, which has no port, the port
    // is expected to be MySQL's 3306 and not 99.
    await type('Port', '99');
    // Looked at, and left again.
    await click('SQLite file');
    await click('MySQL / MariaDB');
    await type('Name', 'Local');
    await type('Database', 'shop');
    await type('Username', 'me');
    // Spaces and capitals must not hide a local host: trimmed and lowered it is localhost, which
    // gives the TLS mode disable.
    await type('Host', ' LOCALHOST ');
    await click('Add connection');
    const local = { engine: 'mysql', port: 3306, sslMode: 'disable', readOnly: true };
    expect(payload()).toMatchObject(local);
    expect(payload()).not.toHaveProperty('password');
    expect(await saved).toMatchObject(local);
  });

  it('explains a failed test, and offers what mends it', async () => {
    void open({ connection: SHOP });
    await settle();
    expect(field('Password').placeholder).toBe('Unchanged');
    const error = 'The server does not support SSL connections';
    bridge.answer('dataSources:test', () => ({ ok: false, error, latencyMs: 3 }));
    await click('Test connection');
    expect(text()).toContain('db.internal is not configured for TLS');
    await click('Turn TLS off for this connection');
    expect(text()).not.toContain('is not configured');
    // The stored password was for db.internal, so with another host the field no longer says
    // Unchanged.
    await type('Host', 'db.example');
    expect(field('Password').placeholder).toBe('');
    await click('Save changes');
    expect(payload()).toMatchObject({ id: 'shop', sslMode: 'disable', host: 'db.example' });
  });

  it('forgets the answer to a test of what is no longer there', async () => {
    void open({ connection: SHOP });
    await settle();
    // Keeps the test unanswered until the host has been edited, so that its success arrives too
    // late and must not be shown.
    const answer = Promise.withResolvers<unknown>();
    bridge.answer('dataSources:test', () => answer.promise);
    await click('Test connection');
    await type('Host', 'other');
    answer.resolve({ ok: true, serverVersion: 'PostgreSQL 17', latencyMs: 3 });
    await settle();
    expect(text()).not.toContain('Connected to');
  });

  it('creates a SQLite database, and has its tables designed', async () => {
    const created = { ...SHOP, id: 'new', engine: 'sqlite', readOnly: false };
    bridge.answer('dataSources:createSqlite', () => created);
    bridge.answer('dataSources:designGenerate', () => PLAN);
    bridge.answer('dataSources:designApply', () => RESULT);
    const saved = open();
    await settle();
    await click('SQLite file');
    await type('Name', 'Work');
    await type('What is it for?', 'Tasks');
    await click('Create and design');
    // Only the name goes to createSqlite; the purpose becomes the prompt of the designer, as the
    // next check shows.
    expect(bridge.payloadsOf('dataSources:createSqlite')).toEqual([{ name: 'Work' }]);
    // The designer is loaded on demand and asks for a design by itself, so one settle may be too
    // short.
    await vi.waitFor(() => expect(text()).toContain('3 sample rows'));
    expect(bridge.payloadsOf('dataSources:designGenerate')).toEqual([
      { prompt: 'Tasks', connectionId: 'new' },
    ]);
    await click('Create tables');
    expect(text()).toContain('Created 1 table');
    await click('Done');
    // The editor resolves with the created connection, not with the result of the design.
    expect(await saved).toEqual(created);
  });

  it('lets a read-only database be designed, but not changed before the user allows it', async () => {
    bridge.answer('provider:list', () => [agentRecord()]);
    bridge.answer('dataSources:designGenerate', () => PLAN);
    bridge.answer('dataSources:designApply', () => RESULT);
    void open({ connection: SHOP });
    await settle();
    await click('Update with AI');
    await type('What should be added?', 'Due dates');
    await click('Design tables');
    // Clicked while the connection is still read-only, so nothing may be sent.
    await click('Apply changes');
    expect(bridge.payloadsOf('dataSources:designApply')).toEqual([]);
    await click('Allow read and write');
    // The designer saves the connection without hasPassword and the two timestamps, and with
    // readOnly turned off.
    expect(payload()).toEqual({
      id: 'shop',
      name: 'Shop',
      engine: 'postgres',
      host: 'db.internal',
      port: 5432,
      database: 'shop',
      username: 'reader',
      sslMode: 'require',
      readOnly: false,
    });
    bridge.answer('dataSources:designGenerate', () => {
      throw new Error('The agent proposed no tables.');
    });
    await click('Design again');
    expect(text()).toContain('The agent proposed no tables.');
    // The second design failed, so the first plan is still there and is the one applied.
    await click('Apply changes');
    expect(bridge.payloadsOf('dataSources:designApply')).toEqual([
      { connectionId: 'shop', design: PLAN.design },
    ]);
  });

  it('shows what the designer was allowed, also when nothing is added', async () => {
    bridge.answer('provider:list', () => [agentRecord()]);
    void open({ connection: SHOP });
    await settle();
    await click('Update with AI');
    await click('Allow read and write');
    // Both dialogs are open here, and the last match is the designer's button. What it was allowed
    // has already reached the editor through onWritable.
    await click('Cancel');
    await click('Save changes');
    expect(payload()).toMatchObject({ readOnly: false });
  });

  // The first row matches two explanations, and the certificate has to win over the password.
  // Unknown text passes through unchanged, and an empty one gets a general sentence.
  it.each([
    ['self signed certificate; password authentication failed', 'certificate this machine cannot'],
    ['ER_ACCESS_DENIED_ERROR', 'That username and password were refused'],
    ['connect ECONNREFUSED', 'Nothing accepted a connection on 10.0.0.12:5433.'],
    ['database "x" does not exist', 'The database "shop" does not exist on this server.'],
    ['Out of cheese', 'Out of cheese'],
    ['', 'The connection could not be established.'],
  ])('explains "%s"', (error, message) => {
    const connection = { host: '10.0.0.12', port: 5433, database: 'shop' };
    expect(explainDatabaseConnectionError(error, connection).message).toContain(message);
  });

  it('speaks of no server when a file is missing', () => {
    // This contains "does not exist" like the server message above, but for SQLite it must come
    // back word for word.
    const error = 'The SQLite database file "/shop.db" does not exist.';
    expect(explainDatabaseConnectionError(error, { engine: 'sqlite' }).message).toBe(error);
  });
});
