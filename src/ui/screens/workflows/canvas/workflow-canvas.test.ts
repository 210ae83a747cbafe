/*
 * Tests the canvas in a real document through a small host. Steps go in through openCanvas, clicks
 * and key presses are dispatched on elements found by selector, and the outcome is read from the
 * workflow the host holds, from the list of changes it heard, or from the cards in the page. After
 * each action the helpers wait for the canvas to settle, since much of its work happens in effects
 * and animation frames.
 */
import { getDebugNode } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { CanvasView } from './canvas-view';
import { cleanUpAfterCanvas, openCanvas } from './canvas.fixture';

/**
 * A step whose id argument goes in first, as the sample's name; the tests also find its card by
 * that text in data-step-id.
 */
const log = (id: string, more: Partial<WorkflowStep> = {}) =>
  sampleStep(id, 'LOG_OUTPUT', { level: 'info', message: 'x' }, more);

describe('qx-workflow-canvas', () => {
  cleanUpAfterCanvas();

  async function open(steps: WorkflowStep[]) {
    const canvas = await openCanvas(steps);
    const { settle, find } = canvas;
    return {
      ...canvas,
      async click(selector: string) {
        find(selector).click();
        await settle();
      },
      // Dispatches a key on the given element, the surface by default, and returns whether the
      // canvas took it. The event has to bubble to reach the canvas's handler, and has to be
      // cancelable or defaultPrevented would stay false whatever the handler did.
      async press(key: string, selector = '.viewport', more: KeyboardEventInit = {}) {
        const event = new KeyboardEvent('keydown', {
          key,
          bubbles: true,
          cancelable: true,
          ...more,
        });
        find(selector).dispatchEvent(event);
        await settle();
        return event.defaultPrevented;
      },
    };
  }

  it('acts on the open step by key, and takes it back', async () => {
    const { host, find, click, press } = await open([log('a'), log('b')]);
    // With no step open there is nothing to delete, so the key is left to the browser.
    expect(await press('Delete')).toBe(false);
    await click('[data-step-id=a] header');
    expect(find('[aria-label="Hide configuration for a"]').title).toBe('Hide configuration');
    await press('d', '.viewport', { ctrlKey: true });
    expect(host.heard).toEqual(['a,a copy,b']);
    // The copy goes and not a, so the duplicate has become the step that keys act on.
    await press('Delete');
    expect(host.names()).toBe('a,b');
    // Two undos and a redo: the first brings the copy back, the second takes the duplication back,
    // and the redo makes it again. Each one is heard by the host as a change.
    await press('z', '.viewport', { ctrlKey: true });
    await press('z', '.viewport', { ctrlKey: true });
    await press('y', '.viewport', { metaKey: true });
    expect(host.heard.slice(1)).toEqual(['a,b', 'a,a copy,b', 'a,b', 'a,a copy,b']);
  });

  it('acts on the card that was reached by keyboard before the open one', async () => {
    const { host, click, press } = await open([log('a'), log('b'), log('c')]);
    await click('[data-step-id=a] header');
    // Step a is open, but the key comes from b's card, and b is what goes.
    await press('Delete', '[data-step-id=b]');
    expect(host.names()).toBe('a,c');
    // The same key on the surface now removes nothing, although a had been opened before.
    await press('Delete');
    expect(host.names()).toBe('a,c');
    await press('d', '[data-step-id=c]', { ctrlKey: true });
    expect(host.names()).toBe('a,c,c copy');
  });

  it('leaves the keys of a field to the field', async () => {
    const { host, click, press } = await open([log('a')]);
    await click('[data-step-id=a] header');
    // Keys that mean something on the canvas, pressed inside an input. They bubble up to it as
    // well, so it has to look at where they came from.
    for (const key of ['Delete', 'ArrowUp', '0']) {
      expect(await press(key, '[data-step-id=a] input')).toBe(false);
    }
    expect(host.heard).toEqual([]);
  });

  it('forgets what could be undone only when the host brings another workflow', async () => {
    const { host, page, settle, click, press } = await open([log('a'), log('b')]);
    await click('[data-step-id=a] header');
    await press('Delete');
    // As after a save.
    host.record.noteStored({ ...sampleWorkflow([log('b')]), workflowVersion: '1.0.1' });
    await settle();
    // The stored workflow has the same id, so the undo still brings a back, while the new version
    // number stays.
    await press('z', '.viewport', { ctrlKey: true });
    expect(host.names()).toBe('a,b');
    expect(host.workflow()?.workflowVersion).toBe('1.0.1');
    await press('Delete');
    await click('[data-step-id=b] header');
    // Another id: the undo after it must not bring anything of the old workflow into this one, and
    // the card opened just before has to be closed.
    host.record.open(sampleWorkflow([log('b'), log('c')], { id: 'other' }));
    await settle();
    await press('z', '.viewport', { ctrlKey: true });
    expect(host.names()).toBe('b,c');
    expect(page.querySelector('.is-editing')).toBeNull();
  });

  it('opens a step for the host once, until the host asks anew', async () => {
    const { host, settle, click, page } = await open([log('a'), log('b')]);
    const opened = () => page.querySelector('.is-editing')?.getAttribute('data-step-id');
    host.focused.set('b');
    await settle();
    expect(opened()).toBe('b');
    // Closes b by hand while the host still asks for it. The edit that follows must not open it
    // again.
    await click('[data-step-id=b] header');
    host.record.edit((workflow) => (workflow.name = 'Other'));
    await settle();
    expect(opened()).toBeUndefined();
    // Null has to come in between: setting 'b' over 'b' is no change to a signal, and the canvas
    // would not hear of it.
    for (const id of [null, 'b']) {
      host.focused.set(id);
      await settle();
    }
    expect(opened()).toBe('b');
  });

  it('keeps the open card in sight when the window gets narrower', async () => {
    const { settle, find, click } = await open([log('a')]);
    await click('[data-step-id=a] header');
    // The canvas provides its own CanvasView, so it has to come from the injector of that element.
    const view = getDebugNode(find('qx-workflow-canvas'))!.injector.get(CanvasView);
    view.moveTo({ x: 300, y: 0 });
    view.viewportWidth.set(600);
    // The move is made in an animation frame that an effect asks for, so one round may not be
    // enough.
    await settle();
    await settle();
    const { left, width } = find('[data-step-id=a]').style;
    // The card's right edge as seen in the window: with left 40, width 360 and a pan of 200 it
    // would be exactly 600.
    expect(parseFloat(left) + parseFloat(width) + view.panX()).toBeLessThanOrEqual(600);
  });

  it('inserts into an empty loop, and asks for one type at a time', async () => {
    const { host, settle, find, click } = await open([
      sampleStep('each', 'LOOP_STEPS', { source: 'results.rows' }, { loopBody: [] }),
    ]);
    const insert = '[aria-label="Insert a step after each, Loop body (empty)"]';
    // Clicked without settling, so that the second click comes before the first has been dealt
    // with. Only one dialog may come of the two.
    find(insert).click();
    await click(insert);
    expect(document.querySelectorAll('qx-step-picker-dialog')).toHaveLength(1);
    find('qx-step-picker-dialog button.qx-card').click();
    await settle();
    await settle();
    expect(host.workflow()?.steps[0]?.loopBody).toHaveLength(1);
  });

  it('draws the cards in sight and the open one, and marks what is wrong', async () => {
    const names = Array.from({ length: 500 }, (_, index) => `step ${index}`);
    const { page, click, press } = await open([log('b'), ...names.map((name) => log(name))]);
    const cards = () => page.querySelectorAll('qx-step-card').length;
    expect(cards()).toBeLessThan(20);
    expect(page.querySelectorAll('.is-invalid')).toHaveLength(1);
    await click('[data-step-id=b] header');
    // Pans far enough down that the first cards are out of sight. Step 0 stands right after b and
    // is gone, so b is kept because it is open and not because it is near.
    for (let turn = 0; turn < 60; turn += 1)
      await press('ArrowDown', '.viewport', { shiftKey: true });
    expect(page.querySelector('[data-step-id=b]')).not.toBeNull();
    expect(page.querySelector('[aria-label="Insert a step after b"]')).not.toBeNull();
    expect(page.querySelector('[data-step-id="step 0"]')).toBeNull();
  });
});
