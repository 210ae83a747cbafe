/*
 * Opens the real dialog through the CDK and drives it as a user would, by visible text and clicks
 * in the document. A shared helper supplies the default data and waits after each action, and the
 * tests check what the dialog closes with.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';

import { windowProviders } from '../../../shell/window-providers';
import {
  ModelClassificationDialogComponent,
  type ModelClassificationDialogData,
} from './model-classification-dialog';

/**
 * The facts override the defaults, which describe a model with no suggestion, no present use and
 * no measurement.
 */
async function open(facts: Partial<ModelClassificationDialogData>) {
  TestBed.configureTestingModule({ providers: windowProviders });
  const closed = vi.fn();
  const data: ModelClassificationDialogData = {
    model: 'llava',
    agentLabel: 'Anthropic',
    suggested: [],
    current: [],
    measured: false,
    ...facts,
  };
  const dialog = TestBed.inject(Dialog).open(ModelClassificationDialogComponent, { data });
  dialog.closed.subscribe(closed);
  // Gives rendering and event handling time to finish before the next look at the document.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 20));
  await settle();
  return {
    closed,
    text: () => document.querySelector('.qx-dialog')?.textContent ?? '',
    async click(label: string) {
      const controls = [...document.querySelectorAll<HTMLElement>('.qx-dialog :is(label, button)')];
      // Matches by the start of the trimmed text, so a label may be followed by its help text. An
      // unknown label clicks nothing and raises no error here.
      controls.find(({ textContent }) => textContent.trim().startsWith(label))?.click();
      await settle();
    },
  };
}

it('closes with the choice in its usual order, and only once there is one', async () => {
  const { closed, text, click } = await open({});
  expect(text()).toContain('Orvane could not measure this model.');
  await click('Save classification');
  expect(closed).not.toHaveBeenCalled();
  // Ticked in the reverse of the expected order, to show that the result follows the fixed order
  // and not the clicks.
  await click('Vision');
  await click('Chat');
  await click('Save classification');
  expect(closed).toHaveBeenCalledWith(['general', 'vision']);
});

it('never selects what the agent cannot do', async () => {
  const { closed, text, click } = await open({
    current: ['embedding'],
    suggested: ['general', 'embedding'],
    disabledCapabilities: ['embedding'],
    disabledNote: 'Not with this protocol.',
  });
  // The present use wins over the suggestion even though its only entry is disabled, so nothing is
  // selected at first.
  expect(text()).toContain('Choose at least one');
  await click('Use this');
  expect(text()).toContain('1 selected');
  // A click on the disabled choice must leave the selection as it was.
  await click('Embeddings');
  await click('Save classification');
  expect(closed).toHaveBeenCalledWith(['general']);
});
