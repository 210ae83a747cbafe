/*
 * Tests the policy editor, its command trial and the default policy dialog through the DOM, while
 * a fake bridge answers the IPC calls. handsOf finds elements by their text or label and clicks or
 * types as a user would, and openEditor mounts an editor and collects what it emits. The tests
 * then compare the emitted policies, the payloads that reached the bridge and the text on the
 * screen.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';

import { CONFIGURABLE_AGENT_TOOLS } from '#shared/agent/actions';
import { type AgentPolicy, DEFAULT_AGENT_POLICY } from '#shared/agent/policy';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { AgentPolicyEditorComponent } from './agent-policy-editor';
import { DefaultAgentPolicyDialogComponent } from './default-policy-dialog';

let bridge: ReturnType<typeof installFakeBridge>;
beforeEach(() => {
  bridge = installFakeBridge();
  TestBed.configureTestingModule({ providers: windowProviders });
});
afterEach(() => bridge.remove());

/**
 * Waits 20 ms of real time, so that promises and the rendering after an event can finish before
 * the next step.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 20));

/**
 * Takes any parent node, because the dialog opens outside a fixture and is searched for in the
 * whole document.
 */
function handsOf(host: ParentNode) {
  const find = <Kind extends HTMLElement>(selector: string, text: string) => {
    const all = [...host.querySelectorAll<Kind>(selector)];
    // Visible text needs to match only at its start, an aria label as a whole. The first match in
    // document order wins.
    const found = all.find(
      (each) => each.textContent.trim().startsWith(text) || each.ariaLabel === text,
    );
    if (!found) throw new Error(`There is no ${selector} with "${text}".`);
    return found;
  };
  return {
    find,
    async click(text: string) {
      find('button, label', text).click();
      await settle();
    },
    async type(label: string, text: string, key?: string) {
      const field = find<HTMLInputElement>('input, textarea', label);
      field.value = text;
      // Setting value from code fires no event, so the component would not notice the text without
      // this one.
      field.dispatchEvent(new Event('input'));
      if (key) field.dispatchEvent(new KeyboardEvent('keydown', { key }));
      await settle();
    },
  };
}

async function openEditor(policy: Partial<AgentPolicy> = {}) {
  const fixture = TestBed.createComponent(AgentPolicyEditorComponent);
  // The policy is set once and changes are not fed back, so later clicks build on the editor's own
  // state.
  fixture.componentRef.setInput('policy', { ...DEFAULT_AGENT_POLICY, ...policy });
  const changes: AgentPolicy[] = [];
  fixture.componentInstance.policyChange.subscribe((change) => changes.push(change));
  await fixture.whenStable();
  return { changes, host: fixture.nativeElement as HTMLElement, ...handsOf(fixture.nativeElement) };
}

it('starts a choice of tools with those that the agent had, and keeps them in order', async () => {
  // The expected list: all tools that change nothing, plus at most one named tool, in the order of
  // the catalogue.
  const toolsWith = (added?: string) =>
    CONFIGURABLE_AGENT_TOOLS.filter(({ id, mutating }) => !mutating || id === added)
      .map(({ id }) => id)
      .join(',');
  const { changes, click } = await openEditor({ toolScope: 'readOnly' });
  await click('Chosen tools');
  expect(changes.at(-1)?.customTools).toBe(toolsWith());
  // "Read files" is taken out and put back after "Write files" came in. Kept in the order of
  // clicks it would be last, but the list must follow the catalogue.
  await click('Read files');
  await click('Write files');
  await click('Read files');
  expect(changes.at(-1)?.customTools).toBe(toolsWith('write_file'));
  // The detour over all tools must leave the chosen list as it was, and not fill it anew.
  await click('All tools');
  await click('Chosen tools');
  expect(changes.at(-1)?.customTools).toBe(toolsWith('write_file'));
});

it('changes the protected paths, and brings the default ones back', async () => {
  const { changes, click, type, host } = await openEditor();
  // Trimmed, this is .env, which is protected by default, so the duplicate emits nothing.
  await type('Add protected path', ' .env ', 'Enter');
  expect(changes).toEqual([]);
  await click('Remove .env');
  await type('Add protected path', 'a/**', 'Enter');
  await click('Restore default paths');
  expect(changes.at(-1)?.protectedPaths.split('\n')).toEqual([
    '.env.*',
    '*.pem',
    '*.key',
    'secrets/**',
    '.git/**',
    'a/**',
    '.env',
  ]);
  expect(host.textContent).not.toContain('Restore default paths');
  await click('Reset to default');
  expect(changes.at(-1)).toEqual(DEFAULT_AGENT_POLICY);
});

it('tries a command against the policy as it is now', async () => {
  bridge.answer('agent:checkCommand', () => ({ allowed: true, reason: 'Allowed — go on.' }));
  const { host, click, find } = await openEditor();
  const field = find<HTMLInputElement>('qx-command-trial input', '');
  // The blanks around the command must be gone in the payload below.
  field.value = ' npm test ';
  field.dispatchEvent(new Event('input'));
  await settle();
  await click('Check');
  expect(host.textContent).toContain('Allowed — go on.');
  expect(bridge.payloadsOf('agent:checkCommand')).toEqual([
    { policy: DEFAULT_AGENT_POLICY, command: 'npm test' },
  ]);
  // Choosing "None" changes the policy, which must clear the verdict without another check.
  await click('None');
  expect(host.textContent).not.toContain('Allowed — go on.');
});

it('saves no default policy before the stored one is known', async () => {
  // With this failure the dialog has no settings, so the click on "Save default" must send
  // nothing.
  bridge.answer('settings:get', () => Promise.reject(new Error('The disk is gone.')));
  const closed = vi.fn();
  TestBed.inject(Dialog).open(DefaultAgentPolicyDialogComponent).closed.subscribe(closed);
  await settle();
  const { click } = handsOf(document);
  await click('Save default');
  expect(bridge.payloadsOf('settings:update')).toEqual([]);
  expect(document.querySelector('.qx-dialog')?.textContent).toContain('The disk is gone.');

  // Once "Try again" has read this policy, saving it unedited must send the same policy and close
  // the dialog with it.
  const agenticPolicy = { ...DEFAULT_AGENT_POLICY, approvalMode: 'review' } as const;
  bridge.answer('settings:get', () => ({ agenticPolicy }));
  bridge.answer('settings:update', (patch) => patch);
  await click('Try again');
  await click('Save default');
  expect(bridge.payloadsOf('settings:update')).toEqual([{ agenticPolicy }]);
  expect(closed).toHaveBeenCalledWith(agenticPolicy);
});
