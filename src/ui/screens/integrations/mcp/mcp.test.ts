/*
 * Tests the MCP server editor, the store that connects servers, and the panel for this computer
 * against a fake bridge that stands in for the main process. Each test sets the answers of the
 * channels it needs, drives the real dialogs through the document, and then checks the payloads
 * that reached the bridge, the toasts and the visible text. The bridge and the Angular providers
 * are set up anew before each test, and open dialogs are closed after it. Helpers wait after each
 * click or input, because answers and rendering arrive asynchronously.
 */
import { Dialog } from '@angular/cdk/dialog';
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import type { McpElicitation, McpServerConfig, McpServerStatus } from '#shared/records/mcp-server';
import type { OwnMcpServerStatus } from '#shared/records/own-mcp-server';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { openMcpServerEditor } from './editor/open-server-editor';
// The dialog is loaded on demand, which takes its time on a busy machine.
import './editor/server-editor';
import { McpServers } from './mcp-servers';
import { openThisComputer } from './this-computer/open-this-computer';
import './this-computer/this-computer';

/**
 * Also fills what a local program has no use for, such as the OAuth scopes. So a save that drops
 * or resets a field shows up when the whole record is compared.
 */
const NOTES: McpServerConfig = {
  id: 'notes',
  name: 'Notes',
  enabled: true,
  transport: 'stdio',
  command: 'npx -y notes',
  arguments: ['/home/ada/Notes'],
  environmentVariables: { NOTES_KEY: 'k3y' },
  endpointUrl: null,
  oauthClientId: null,
  oauthScopes: ['read', 'write'],
  allowedTools: [],
  allowedEnvironments: [],
  durableTasksEnabled: false,
};
const STATUS: McpServerStatus = {
  serverId: 'notes',
  connected: false,
  transport: 'stdio',
  authorization: 'not-required',
  grantedScopes: [],
  missingScopes: [],
  expiresAt: null,
  error: null,
  capabilities: { tasks: false, taskTools: false, elicitation: false },
};

let bridge: ReturnType<typeof installFakeBridge>;
// These are the defaults. A test that answers the same channel again replaces the answer for
// itself only, since the bridge is new each time. An upsert gives back what it was sent.
beforeEach(() => {
  bridge = installFakeBridge();
  bridge.answer('mcp:list', () => [NOTES]);
  bridge.answer('mcp:statuses', () => [STATUS]);
  bridge.answer('mcp:tools', () => []);
  bridge.answer('mcp:elicitations', () => []);
  bridge.answer('mcp:durableTasks', () => []);
  bridge.answer('mcp:upsert', (server) => server);
  TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
});
// Dialogs close while the bridge is still there, since their components may yet call it.
afterEach(() => {
  TestBed.inject(Dialog).closeAll();
  bridge.remove();
});

/**
 * The short timeout lets the promises of the fake bridge run first. Only then does whenStable have
 * rendering to wait for.
 */
const settle = async () => {
  await new Promise((resolve) => setTimeout(resolve, 20));
  await TestBed.inject(ApplicationRef).whenStable();
};
const click = async (name: string) => {
  findControl(name).click();
  await settle();
};
/**
 * Dialogs are rendered into the overlay container of the CDK, outside any component under test.
 * Before the first one opens there is no container, which reads as empty text.
 */
const text = () => document.querySelector('.cdk-overlay-container')?.textContent ?? '';
/**
 * Takes the last match, which is the one in the newest dialog, and retries while there is none,
 * because the throw makes waitFor try again. Setting a value fires no event by itself, so the
 * input event has to be sent for Angular to notice.
 */
async function type(selector: string, value: string) {
  const field = await vi.waitFor(() => {
    const last = [...document.querySelectorAll<HTMLInputElement>(selector)].at(-1);
    if (!last) throw new Error(`There is no "${selector}".`);
    return last;
  });
  field.value = value;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await settle();
}

describe('the editor of MCP servers', () => {
  async function open(server?: McpServerConfig) {
    const closed = openMcpServerEditor(TestBed.inject(Dialog), server);
    await vi.waitFor(() => findControl('Save server'));
    // The promise is wrapped in an object on purpose. Returned bare, it would be awaited along
    // with this function, and opening would not finish until the dialog had closed.
    return { closed };
  }

  it('keeps what it does not show', async () => {
    const { closed } = await open(NOTES);
    await click('Save server');
    expect(bridge.payloadsOf('mcp:upsert')).toEqual([NOTES]);
    expect(await closed).toEqual(NOTES);
  });

  it('takes only what stands between the commas', async () => {
    await open(NOTES);
    // Splitting at the commas gives " test ", "", " production" and "". Trimming and dropping the
    // empty ones leaves two names.
    await type('[placeholder="All of them"]', ' test ,, production,');
    await click('Save server');
    expect(bridge.payloadsOf('mcp:upsert')).toMatchObject([
      { allowedEnvironments: ['test', 'production'] },
    ]);
  });

  it('stays open with what was typed when saving fails', async () => {
    bridge.answer('mcp:upsert', () => {
      throw new Error('Remote MCP endpoint must use HTTPS.');
    });
    await open();
    await type('[placeholder="Team notes"]', 'Travel');
    await click('Save server');
    // With only a name typed, nothing is sent at all. The refusal by the bridge can be tested only
    // after the other transport is chosen and an address is filled in.
    expect(bridge.payloadsOf('mcp:upsert')).toEqual([]);
    document.querySelector<HTMLInputElement>('[name=transport]')?.click();
    await settle();
    await type('[placeholder^="https:"]', 'http://example.test');
    await click('Save server');
    expect(shownToasts()).toEqual(['Runtime not saved: Remote MCP endpoint must use HTTPS.']);
    expect(text()).toContain('Connect your own tool');
  });

  it('installs exactly what it asked about', async () => {
    const installCommand = 'npm install --global notes';
    const status = { manageable: true, packageName: 'notes', installed: false, installCommand };
    bridge.answer('mcp:packageStatus', () => status);
    bridge.answer('mcp:packageInstall', () => ({
      ok: false,
      command: installCommand,
      output: 'EACCES',
    }));
    await open(NOTES);
    await vi.waitFor(() => findControl('Install'));
    await click('Install');
    expect(text()).toContain(installCommand);
    await click('Run install');
    // The user is shown the full install command, but the bridge is sent only the command of the
    // server. It is not handed an install command to run.
    expect(bridge.payloadsOf('mcp:packageInstall')).toEqual([{ command: 'npx -y notes' }]);
    expect(text()).toContain(`${installCommand} failed.\nEACCES`);

    // What was found out about the package holds for the old command only, so the notice has to go
    // once another is typed.
    await type('.qx-mono', 'npx -y other');
    expect(text()).not.toContain('notes is not installed');
  });
});

describe('the MCP servers of the page', () => {
  it('connects a server once its user has signed in', async () => {
    const servers = TestBed.inject(McpServers);
    const page = 'https://example.test/authorize';
    // The answer below reads this variable at each call, so assigning it later changes what the
    // next follow sees.
    let status: McpServerStatus = { ...STATUS, authorization: 'connecting' };
    bridge.answer('mcp:statuses', () => [status]);
    bridge.answer('mcp:connect', () => ({
      awaitingAuthorization: true,
      authorizationUrl: page,
      browserOpened: true,
    }));
    await servers.load();
    await servers.connect('notes');
    // The status is still "connecting", so this round must not connect again. The count stays at 1
    // and the sign-in page stays on offer.
    await servers.follow();
    expect([...servers.signInPages()]).toEqual([['notes', page]]);
    expect(bridge.payloadsOf('mcp:connect')).toHaveLength(1);

    // Signing in does not connect the server by itself. The next follow sees the new authorization
    // and calls connect a second time, which now succeeds.
    status = { ...status, authorization: 'connected' };
    bridge.answer('mcp:connect', () => ({ connected: true }));
    await servers.follow();
    await settle();
    expect(bridge.payloadsOf('mcp:connect')).toHaveLength(2);
    expect(shownToasts()).toEqual(['Finish signing in with your browser: ', 'Runtime connected: ']);
  });
});

describe('what Orvane can do on this computer', () => {
  // The exposed workflow "gone" is not among the candidates, and the candidate W is not exposed.
  // With exposeKnowledge on, the panel is expected to count 1 tool, not 2.
  const OWN: OwnMcpServerStatus = {
    enabled: true,
    running: true,
    port: 42110,
    endpoint: 'http://127.0.0.1:42110/mcp',
    token: 'qxm_t0ken',
    exposed: [{ kind: 'workflow', id: 'gone' }],
    exposeKnowledge: true,
    error: null,
    candidates: [
      { kind: 'workflow', id: 'W', name: 'Report', toolName: 'workflow_report', enabled: true },
    ],
  };
  async function open() {
    void openThisComputer(TestBed.inject(Dialog));
    await vi.waitFor(() => expect(text()).toContain('Abilities'));
    await settle();
  }
  const ability = (id: string) => {
    const box = document.querySelector<HTMLInputElement>(`[data-testid=capability-${id}]`);
    if (!box) throw new Error(`There is no ability "${id}".`);
    return box;
  };
  // Runs after the outer setup and adds to it. As the package counts as installed, switching an
  // ability on skips the installation and goes straight to saving and connecting.
  beforeEach(() => {
    bridge.answer('mcp:serverStatus', () => OWN);
    bridge.answer('mcp:packageStatus', () => ({ manageable: true, installed: true }));
    bridge.answer('mcp:connect', () => ({ connected: true }));
    bridge.answer('mcp:remove', (given) => given);
  });

  it('switches an ability on and off, and leaves the like server of the user alone', async () => {
    // Has the command of the memory ability but an id of its own. The ability must therefore be
    // recognised by its id, or it would already look switched on.
    const mine = { ...NOTES, id: 'mine', command: 'npx -y @modelcontextprotocol/server-memory' };
    let servers = [mine];
    bridge.answer('mcp:list', () => servers);
    // Stores what was saved, so that the reload after the switch finds the new server. Object()
    // turns the untyped payload into something that can be spread.
    bridge.answer('mcp:upsert', (server) => {
      servers = [mine, { ...mine, ...Object(server) }];
      return servers[1];
    });
    await open();
    expect(ability('memory').checked).toBe(false);
    ability('memory').click();
    await settle();
    expect(shownToasts()[0]).toContain('Memory is on');
    expect(ability('memory').checked).toBe(true);
    ability('memory').click();
    await settle();
    // The payload names only the server of the ability, so the like one of the user is never asked
    // to go.
    expect(bridge.payloadsOf('mcp:remove')).toEqual([{ id: 'ability-memory' }]);
  });

  it('calls no ability on that cannot start, nor one without its folder', async () => {
    // Null stands for a folder dialog that was cancelled. Switching on then ends before anything
    // is saved, and the box goes back to off.
    bridge.answer('task:selectFolder', () => null);
    await open();
    ability('folder').click();
    await settle();
    expect(bridge.payloadsOf('mcp:upsert')).toEqual([]);
    expect(ability('folder').checked).toBe(false);

    // Now the folder is given but the start fails. The server is saved all the same, and the
    // single toast asks for attention instead of saying that the ability is on.
    bridge.answer('task:selectFolder', () => ({ path: '/home/ada' }));
    bridge.answer('mcp:connect', () => {
      throw new Error('The program "npx" was not found.');
    });
    ability('folder').click();
    await settle();
    expect(bridge.payloadsOf('mcp:upsert')).toMatchObject([{ arguments: ['/home/ada'] }]);
    expect(shownToasts()).toEqual([
      'A folder of yours needs attention: The program "npx" was not found.',
    ]);
  });

  it('hides the token of its own server, and counts what it really offers', async () => {
    await open();
    expect(text()).toContain('1 tool offered');
    expect(text()).not.toContain('qxm_t0ken');
    await click('Show');
    expect(text()).toContain('--header "Authorization: Bearer qxm_t0ken"');
  });

  it('shows what is when a change of its own server fails', async () => {
    bridge.answer('mcp:serverConfigure', () => {
      throw new Error('Choose a port between 1024 and 65535.');
    });
    await open();
    await type('#own-server-port', '80');
    await click('Save port');
    expect(shownToasts()).toEqual([
      'MCP server not updated: Choose a port between 1024 and 65535.',
    ]);
    // The refused 80 gives way to the port that the server really has.
    expect(document.querySelector<HTMLInputElement>('#own-server-port')?.value).toBe('42110');
    await click('Orvane MCP server');
    // Passes over the switches to reach the checkbox of a candidate, which is W and not exposed.
    // The click ticks it, the change fails, and it must end up unticked. If no checkbox is found,
    // the last check fails on undefined.
    const [offered] = document.querySelectorAll<HTMLInputElement>('li input:not(.qx-switch)');
    offered?.click();
    await settle();
    expect(offered?.checked).toBe(false);
  });

  it('keeps the question of a server until its answer is good', async () => {
    const question: McpElicitation = {
      id: 'Q',
      serverId: 'notes',
      serverName: 'Notes',
      remoteTaskId: null,
      toolName: null,
      status: 'pending',
      message: 'Which folder?',
      requestedSchema: { properties: { folder: { type: 'string' } } },
      response: null,
      createdAt: '2027-01-01T00:00:00.000Z',
      resolvedAt: null,
    };
    bridge.answer('mcp:elicitations', () => [question]);
    bridge.answer('mcp:resolveElicitation', () => {
      throw new Error('MCP input field "folder" is too short.');
    });
    await open();
    await type('qx-server-question input', 'x');
    await click('Submit');
    expect(text()).toContain('MCP input field "folder" is too short.');
    // The second submit follows without typing again, so the "x" it sends proves that the failed
    // attempt kept the answer. Once accepted, the question is no longer pending and leaves the
    // panel.
    bridge.answer('mcp:resolveElicitation', () => ({ ...question, status: 'accepted' }));
    await click('Submit');
    expect(bridge.payloadsOf('mcp:resolveElicitation').at(-1)).toEqual({
      id: 'Q',
      action: 'accept',
      content: { folder: 'x' },
    });
    expect(text()).not.toContain('Which folder?');
  });
});
