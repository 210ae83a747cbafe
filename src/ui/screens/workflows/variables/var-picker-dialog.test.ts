/*
 * Opens the variable picker through pickVariable, as its callers do, and drives it through the DOM
 * with a fake bridge answering for the secrets. The helper open returns readers and actions for
 * the dialog, along with the promise for the picked text. Most actions wait a moment after their
 * event so that the view can follow.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { pickVariable } from './pick-variable';
import { type VarPickerData, VarPickerDialogComponent } from './var-picker-dialog';

let bridge: ReturnType<typeof installFakeBridge>;
beforeEach(() => {
  bridge = installFakeBridge();
  TestBed.configureTestingModule({ providers: windowProviders });
});
afterEach(() => bridge.remove());

/**
 * The empty group is there to show that it gets no tab.
 */
const groups = [
  { label: 'Context', items: [{ token: 'task.name', label: 'task.name' }] },
  { label: 'Loop context', items: [] },
];

async function open(data: Partial<VarPickerData>) {
  // Not awaited, since it settles only when the dialog closes. It is returned inside an object
  // because an async function would wait for a promise returned directly.
  const picked = pickVariable(TestBed.inject(Dialog), { groups, readOnly: false, ...data });
  const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
  const settle = () => new Promise((resolve) => setTimeout(resolve, 20));
  const { openDialogs } = TestBed.inject(Dialog);
  // The dialog's code is imported on demand, so its instance appears some time after the call.
  await vi.waitFor(() =>
    expect(openDialogs[0]?.componentInstance).toBeInstanceOf(VarPickerDialogComponent),
  );
  await settle();
  return {
    picked,
    tabs: () => all('[role=tab]').map((tab) => tab.getAttribute('aria-label')),
    options: () => all('[role=option]').map((option) => option.querySelector('code')?.textContent),
    message: () => all('[role=status]')[0]?.textContent,
    async press(key: string) {
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
      await settle();
    },
    async click(selector: string) {
      // Takes the last match: for tabs that is Secrets, which stands after the other groups.
      all(selector).at(-1)?.click();
      await settle();
    },
    async search(text: string) {
      const field = document.querySelector<HTMLInputElement>('qx-var-picker-dialog input');
      if (!field) throw new Error('There is no search field.');
      field.value = text;
      field.dispatchEvent(new Event('input'));
      await settle();
    },
  };
}

it('offers each secret once, and finds it by its hint', async () => {
  // An empty payload asks for the global secrets, one with a workflowId for the workflow's own.
  // TOKEN is in both answers.
  bridge.answer('secrets:list', (payload) =>
    payload && Object.keys(payload).length > 0
      ? [{ key: 'TOKEN' }]
      : [{ key: 'TOKEN' }, { key: 'HOST' }],
  );
  const picker = await open({ workflowId: 'w' });
  expect(picker.tabs()).toEqual(['Context, 1 variable', 'Secrets, 2 variables']);
  await picker.click('[role=tab]');
  expect(picker.options()).toEqual(['{{ secrets.HOST }}', '{{ secrets.TOKEN }}']);
  // Trimmed and in lower case this is "gl", found in the hint 'Global secret'. TOKEN has the
  // workflow's hint instead and drops out.
  await picker.search(' GL ');
  expect(picker.options()).toEqual(['{{ secrets.HOST }}']);
  await picker.click('[role=option]');
  expect(await picker.picked).toBe('{{ secrets.HOST }}');
});

// An empty id is answered without a request. With an id, both lists are requested before either
// failure is seen, hence 2.
it.each([
  ['', 'Save this workflow to attach secrets — they will appear here once it has an id.', 0],
  ['w', 'Could not load secrets.', 2],
])('says why workflow "%s" has no secrets', async (workflowId, message, questions) => {
  bridge.answer('secrets:list', () => {
    throw new Error('Not yet.');
  });
  const picker = await open({ workflowId });
  await picker.click('[role=tab]');
  expect(picker.message()).toBe(message);
  expect(bridge.payloadsOf('secrets:list')).toHaveLength(questions);
  await picker.press('Escape');
  expect(await picker.picked).toBeUndefined();
});

// Without a workflowId, unlike with an empty one, there is no Secrets tab at all.
it('asks for no secrets where none are wanted, and goes back from a search with one key', async () => {
  const picker = await open({});
  expect(picker.tabs()).toEqual(['Context, 1 variable']);
  expect(bridge.payloadsOf('secrets:list')).toHaveLength(0);
  await picker.search('task');
  await picker.press('Escape');
  expect(await picker.picked).toBeUndefined();
});
