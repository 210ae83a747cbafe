import { Dialog } from '@angular/cdk/dialog';
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import type { McpServerConfig, McpServerStatus } from '#shared/records/mcp-server';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { openMcpServerEditor } from './editor/open-server-editor';
// The dialog is loaded on demand, which takes its time on a busy machine.
import './editor/server-editor';
import { McpServers } from './mcp-servers';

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
beforeEach(() => {
  bridge = installFakeBridge();
  bridge.answer('mcp:list', () => [NOTES]);
  bridge.answer('mcp:statuses', () => [STATUS]);
  bridge.answer('mcp:tools', () => []);
  bridge.answer('mcp:upsert', (server) => server);
  TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
});
afterEach(() => {
  TestBed.inject(Dialog).closeAll();
  bridge.remove();
});

const settle = async () => {
  await new Promise((resolve) => setTimeout(resolve, 20));
  await TestBed.inject(ApplicationRef).whenStable();
};
const click = async (name: string) => {
  findControl(name).click();
  await settle();
};
const text = () => document.querySelector('.cdk-overlay-container')?.textContent ?? '';
async function type(selector: string, value: string) {
  const field = [...document.querySelectorAll<HTMLInputElement>(selector)].at(-1);
  if (!field) throw new Error(`There is no "${selector}".`);
  field.value = value;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await settle();
}

describe('the editor of MCP servers', () => {
  async function open(server?: McpServerConfig) {
    const closed = openMcpServerEditor(TestBed.inject(Dialog), server);
    await vi.waitFor(() => findControl('Save server'));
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
    expect(bridge.payloadsOf('mcp:upsert')).toEqual([]);
    document.querySelectorAll<HTMLInputElement>('[name=transport]')[1]?.click();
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
    await click('Install');
    expect(text()).toContain(installCommand);
    await click('Run install');
    expect(bridge.payloadsOf('mcp:packageInstall')).toEqual([{ command: 'npx -y notes' }]);
    expect(text()).toContain(`${installCommand} failed.\nEACCES`);

    await type('.qx-mono', 'npx -y other');
    expect(text()).not.toContain('notes is not installed');
  });
});

describe('the MCP servers of the page', () => {
  it('connects a server once its user has signed in', async () => {
    const servers = TestBed.inject(McpServers);
    const page = 'https://example.test/authorize';
    let status: McpServerStatus = { ...STATUS, authorization: 'connecting' };
    bridge.answer('mcp:statuses', () => [status]);
    bridge.answer('mcp:connect', () => ({ awaitingAuthorization: true, authorizationUrl: page }));
    await servers.load();
    await servers.connect('notes');
    await servers.follow();
    expect([...servers.signInPages()]).toEqual([['notes', page]]);
    expect(bridge.payloadsOf('mcp:connect')).toHaveLength(1);

    status = { ...status, authorization: 'connected' };
    bridge.answer('mcp:connect', () => ({ connected: true }));
    await servers.follow();
    await settle();
    expect(bridge.payloadsOf('mcp:connect')).toHaveLength(2);
    expect(shownToasts()).toEqual(['Finish signing in with your browser: ', 'Runtime connected: ']);
  });
});
