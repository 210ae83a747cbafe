/*
 * Tests the pure helpers by their results, and the dialog through its DOM with a fake bridge in
 * place of the main process. The dialog tests call open, which registers empty answers and waits
 * for the save button; then they click buttons by their text and check the page or the payloads
 * that reached the bridge. button and panel run change detection before they read, so that signals
 * set by a click show up.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';

import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { ToastService } from '../../../services/toast';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { compareDebugOutputs } from './compare-outputs';
import { flattenStepsWithDepth } from './debug-steps';
import { openDebuggerDialog } from './open-debugger';

const lane = (...steps: ReturnType<typeof sampleStep>[]) => [
  { id: 'lane', label: '', kind: 'else' as const, steps },
];

it('compares outputs by their JSON text, key by key', () => {
  // Has one key for each status. The values of a differ just in their key order, and C sorts
  // before a because capitals have lower character codes.
  const rows = compareDebugOutputs(
    { b: 1, a: { x: 1, y: 2 }, gone: null },
    { b: 1, a: { y: 2, x: 1 }, C: 0 },
  );
  expect(rows.map(({ key, status }) => `${key} ${status}`)).toEqual([
    'C added',
    'a changed',
    'b same',
    'gone removed',
  ]);
});

it('lists the steps of lanes, but not of loops', () => {
  // x is in a lane of inner, which is in a lane of outer, so its depth is 2. y is in a loopBody,
  // which is not walked into.
  const inner = sampleStep('inner', 'SWITCH', {}, { branches: lane(sampleStep('x', 'MERGE')) });
  const loop = sampleStep('loop', 'LOOP_STEPS', {}, { loopBody: [sampleStep('y', 'MERGE')] });
  const steps = [sampleStep('outer', 'CONDITION', {}, { branches: lane(inner) }), loop];
  const entries = flattenStepsWithDepth(sampleWorkflow(steps));
  expect(entries.map(({ step, depth }) => [step.id, depth])).toEqual([
    ['outer', 0],
    ['inner', 1],
    ['x', 2],
    ['loop', 0],
  ]);
});

describe('the workflow debugger', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // Loading it for the first time outlasts what the tests wait for.
  beforeAll(() => import('./workflow-debugger'));
  beforeEach(() => {
    bridge = installFakeBridge();
    // The preview calls this after its first render. The stub spares the tests from depending on a
    // DOM that can scroll.
    Element.prototype.scrollIntoView = () => undefined;
  });
  afterEach(() => {
    TestBed.inject(Dialog).closeAll();
    bridge.remove();
  });

  // One step of each sort: set runs at once as an isolated preview, while ask reaches outside and
  // needs a yes.
  const workflow = sampleWorkflow([
    sampleStep('set', 'VARIABLE_SET', { key: 'total', value: '1' }),
    sampleStep('ask', 'HTTP_REQUEST', { method: 'GET', url: 'https://example.com' }),
  ]);
  const succeeded = {
    mode: 'executed',
    status: 'succeeded',
    outputs: { total: 1 },
    logs: [],
    durationMs: 5,
  };

  async function open() {
    TestBed.configureTestingModule({ providers: windowProviders });
    // The answers must be there before the dialog opens, as its constructor already starts to
    // load.
    bridge.answer('workflow:debugList', () => ({}));
    bridge.answer('workflow:debugHistory', () => []);
    // Not awaited, because the promise resolves when the dialog is done, not when it is open.
    void openDebuggerDialog(TestBed.inject(Dialog), workflow);
    await vi.waitFor(() => button('Save encrypted fixture'));
  }

  function button(text: string): HTMLButtonElement {
    TestBed.tick();
    const found = [...document.querySelectorAll('button')].filter(({ textContent }) =>
      textContent.includes(text),
    );
    // The confirm dialog repeats the text "Run live step" and comes later in the document, so the
    // last match is the one on top.
    const last = found.at(-1);
    if (!last) throw new Error(`There is no button "${text}".`);
    return last;
  }

  const panel = () => {
    TestBed.tick();
    return document.querySelector('qx-debug-preview')?.textContent ?? '';
  };

  it('asks before a live step: no sends nothing, yes sends it once', async () => {
    bridge.answer('workflow:debugPreview', () => succeeded);
    await open();
    button('ask').click();
    button('Run live step').click();
    button('Cancel').click();
    await TestBed.tick();
    expect(bridge.payloadsOf('workflow:debugPreview')).toEqual([]);

    // The question must be gone first, or the next lookup could find its button instead of the
    // debugger's.
    await vi.waitFor(() => expect(document.querySelector('qx-confirm-dialog')).toBeNull());
    button('Run live step').click();
    // Looked up once and clicked twice: the single payload below shows that the second click sends
    // nothing more.
    const yes = button('Run live step');
    yes.click();
    yes.click();
    await vi.waitFor(() => expect(panel()).toContain('succeeded · 5 ms · 1 output keys'));
    expect(bridge.payloadsOf('workflow:debugPreview')).toEqual([
      {
        workflow,
        stepId: 'ask',
        context: { input: { message: '' }, results: {} },
        allowExternalExecution: true,
      },
    ]);
  });

  it('keeps a late answer from the step that was chosen meanwhile', async () => {
    // Resolved by hand, so that the answer arrives after ask was selected.
    const reply = Promise.withResolvers<unknown>();
    bridge.answer('workflow:debugPreview', () => reply.promise);
    await open();
    button('Run isolated preview').click();
    button('ask').click();
    reply.resolve(succeeded);
    await vi.waitFor(() => button('Run live step'));
    expect(panel()).toBe('');
  });

  it('keeps what was typed for a step while another one is looked at', async () => {
    await open();
    const input = () => {
      TestBed.tick();
      return document.querySelector('textarea')!;
    };
    input().value = '{"message":"Hi"}';
    input().dispatchEvent(new Event('input'));
    button('ask').click();
    expect(input().value).not.toContain('Hi');
    // With unsaved edits, Escape must leave the dialog open, or set could not be clicked next.
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
    button('set').click();
    expect(input().value).toContain('Hi');
  });

  it('saves what came out as what is expected, unless another text is no object', async () => {
    bridge.answer('workflow:debugPreview', () => succeeded);
    // Answers with the fixture it was sent, since save files whatever comes back.
    bridge.answer('workflow:debugSave', (payload) => Object(payload).fixture);
    await open();
    button('Run isolated preview').click();
    await vi.waitFor(() => button('Promote output').click());
    // After the promotion, expected and actual are both { total: 1 }, so the row reads same.
    await vi.waitFor(() => expect(panel()).toContain('same'));
    await vi.waitFor(() => button('Run isolated preview'));

    const [input] = document.querySelectorAll('textarea');
    // An array is valid JSON but no object, so the save must stop before it reaches the bridge.
    if (input) input.value = '[]';
    input?.dispatchEvent(new Event('input'));
    button('Promote output').click();
    const told = TestBed.inject(ToastService).toasts().at(-1);
    expect(told).toMatchObject({ title: 'Input is invalid', body: 'must be a JSON object' });
    // The one payload is from the first promotion; the second did not get past the check of the
    // input.
    expect(bridge.payloadsOf('workflow:debugSave')).toMatchObject([
      { stepId: 'set', fixture: { pinnedOutput: { total: 1 } } },
    ]);
  });
});
