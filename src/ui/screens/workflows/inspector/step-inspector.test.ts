/*
 * Opens one sample step on a canvas, works the fields of its inspector through DOM events and
 * checks what reached the workflow. The `open` helper wraps the canvas fixture; its `opened()`
 * reads the step afresh from the host, so it is called again after an edit. Edits and rendering
 * are waited for before the outcome is checked.
 */
import type { WorkflowStep } from '#shared/workflow/definition';
import { sampleStep } from '#shared/workflow/samples';

import { cleanUpAfterCanvas, openCanvas } from '../canvas/canvas.fixture';

describe('qx-step-inspector', () => {
  cleanUpAfterCanvas();

  async function open(step: WorkflowStep) {
    const { host, settle, find } = await openCanvas([step], 'opened');
    return {
      opened: () => host.workflow()?.steps[0],
      settle,
      find,
      /** Types as a user does who then leaves the field. */
      async type(selector: string, value: string) {
        const field = find<HTMLInputElement>(selector);
        field.focus();
        field.value = value;
        field.dispatchEvent(new Event('input', { bubbles: true }));
        await settle();
        // Setting `value` from a script fires no events, so both are sent by hand: `input` for the
        // typing, and `change` for the host of the inspector, which settles result names only
        // then.
        field.dispatchEvent(new Event('change', { bubbles: true }));
        field.blur();
        await settle();
        return field;
      },
    };
  }

  const transform = (more = {}) =>
    sampleStep('opened', 'AI_TRANSFORM', { prompt: 'Say it', outputKey: 'answer', ...more });

  it('puts a variable over what is selected, and the caret behind it', async () => {
    const { opened, settle, find } = await open(transform());
    const prompt = find<HTMLTextAreaElement>('#opened-prompt');
    prompt.focus();
    // Characters 4 to 6 of 'Say it' are 'it', so the variable must replace that word and leave
    // 'Say ' in front of it.
    prompt.setSelectionRange(4, 6);
    const button = find('#opened-prompt + button');
    const press = new MouseEvent('mousedown', { bubbles: true, cancelable: true });
    button.dispatchEvent(press);
    // A mousedown that keeps its default action would move the focus from the prompt to the
    // button.
    expect(press.defaultPrevented).toBe(true);
    await vi.waitFor(() => find('qx-var-picker-dialog'));
    await settle();
    const variable = [
      ...document.querySelectorAll<HTMLElement>('qx-var-picker-dialog button'),
    ].find(({ textContent }) => textContent.includes('input.message'));
    variable?.click();
    await vi.waitFor(() => expect(opened()?.inputs['prompt']).toBe('Say {{ input.message }}'));
    await settle();
    expect(document.activeElement).toBe(prompt);
    expect(prompt.selectionStart).toBe(prompt.value.length);
  });

  it('never leaves a step without a name', async () => {
    const { opened, type } = await open(transform());
    const name = await type('qx-step-inspector input', '');
    expect(opened()?.name).not.toBe('');
    expect(name.value).toBe(opened()?.name);
  });

  it.each([
    ['SWARM_ORCHESTRATION', 'inputs', 'outputKey'],
    ['SECURITY_SCAN', 'outputs', 'resultKey'],
  ] as const)('stores the output key of %s where the run reads it', async (type, place, key) => {
    const page = await open(sampleStep('opened', type, {}));
    await page.type('qx-output-key-field input', 'found');
    expect(page.opened()?.[place][key]).toBe('found');
  });

  it('lets go of a channel that no longer leads anywhere', async () => {
    const channels = { channels: ['desktop', 'email'], targets: ['gone'] };
    const { opened, find, settle } = await open(sampleStep('opened', 'NOTIFICATION', channels));
    const email = [...document.querySelectorAll('qx-notification-choice label')].find((label) =>
      label.textContent.includes('Email'),
    );
    email?.querySelector('input')?.click();
    await settle();
    // One click changes both lists: 'email' goes because it was unticked, and 'gone' goes with it
    // although nobody touched that target.
    expect(opened()?.inputs).toMatchObject({ channels: ['desktop'], targets: [] });
    expect(find('qx-notification-choice').textContent).toContain('Not set up');
  });
});
