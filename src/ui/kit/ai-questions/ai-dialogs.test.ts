/*
 * Plays through the dialogs for generating and updating with AI as a user would, by pressing
 * buttons by name and reading the text shown. Each test opens a dialog, keeps the promise of its
 * result, and awaits that promise only after the presses that should close it. A signal of
 * providers, the bridge and the CDK dialog service are set up anew for each test, and the AI work
 * itself is replaced by small functions. A result means the work was accepted, and undefined means
 * the dialog was left.
 */
import { Dialog } from '@angular/cdk/dialog';
import { ApplicationRef, Component, input, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { IPC } from '#shared/channels';

import { ProviderStore } from '../../services/provider-store';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
// Loaded before the tests begin: the first time takes long.
import './ai-generate-dialog';
import './ai-update-dialog';
import type { AiGenerateConfig } from './ai-generate-config';
import { openAiGenerateDialog, openAiUpdateDialog } from './open-ai-dialogs';

/**
 * The texts that the generate tests share; `generate` adds the functions and lets a test override
 * any of it.
 */
const texts = {
  purpose: 'automation',
  title: 'Make a poem',
  promptSubtitle: '',
  questionsSubtitle: '',
  questionsIntro: 'Tell more.',
  noun: 'poem',
  placeholder: '',
  examples: ['About the sea'],
  emptyPromptError: 'What about?',
  emptyResultError: 'Nothing came.',
  skipClarifyKey: 'test.skip',
} as const;

/**
 * A minimal view for the review step, which shows the result as plain text.
 */
@Component({ selector: 'qx-poem', template: '<p>{{ result() }}</p>' })
class PoemComponent {
  readonly result = input('');
}

describe('AI dialogs', () => {
  // A signal, so a test can take the agents away and give them back while the dialog is open.
  const providers = signal<unknown[]>([]);
  let bridge: ReturnType<typeof installFakeBridge>;
  let dialog: Dialog;
  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer(IPC.mentions.catalog, () => []);
    providers.set([{ id: 'PV1', providerName: 'OLLAMA', models: ['m'], modelClassifications: {} }]);
    // Holds just two signals of the store, which is what these dialogs get to work with here.
    const store = { providers, loaded: signal(true) };
    TestBed.configureTestingModule({
      providers: [...windowProviders, { provide: ProviderStore, useValue: store }],
    });
    dialog = TestBed.inject(Dialog);
  });
  // The skip setting lives in local storage, which outlasts a test, so it is removed here to keep
  // one test from changing the path of the next.
  afterEach(() => {
    dialog.closeAll();
    localStorage.removeItem('test.skip');
    bridge.remove();
  });

  const settled = () => TestBed.inject(ApplicationRef).whenStable();
  const shown = () => document.querySelector('.qx-dialog')!;
  // The name must match the button's whole trimmed text. A name that is not there throws at the
  // click, so each press also checks that the button exists.
  async function press(name: string) {
    const buttons = [...shown().querySelectorAll('button')];
    buttons.find(({ textContent }) => textContent.trim() === name)!.click();
    await settled();
  }
  // The dialog does not appear at once after the opening call, so this polls for its element first
  // and only then waits for the application to settle.
  const opened = async () => {
    await vi.waitFor(() => expect(shown()).toBeTruthy());
    await settled();
  };
  const generate = (changes: Partial<AiGenerateConfig<string>> = {}) =>
    openAiGenerateDialog<string>(dialog, {
      ...texts,
      // No questions means that generation follows directly on the description.
      clarify: async () => ({ questions: [] }),
      // Returns the prompt itself, so the result of the dialog shows which text reached the AI.
      generate: async ({ prompt }) => prompt,
      ...changes,
    });

  it('makes something of a description, once there is one and somebody to do it', async () => {
    // The agents are kept aside, so the same dialog can fail first for want of an agent and then
    // for want of a description.
    const agents = providers();
    providers.set([]);
    const closed = generate();
    await opened();
    await press('Generate poem');
    expect(shown().textContent).toContain('No AI provider with a verified model');
    providers.set(agents);
    await press('Generate poem');
    expect(shown().textContent).toContain('What about?');
    // Pressing an example fills in the description, and the dialog's result at the end proves it
    // was the one sent.
    await press('About the sea');
    await press('Generate poem');
    expect(await closed).toBe('About the sea');
  });

  it('draws each kind of question, and text where there is nothing to choose from', async () => {
    const kinds = [{ kind: 'text' }, { kind: 'textarea' }, { kind: 'select', options: ['A'] }];
    // Four questions, Q0 to Q3, of which the last is a select without options; it should be drawn
    // as a plain input. All are required, so an empty submission has to name the four of them.
    const questions = [...kinds, { kind: 'select' }].map(
      (each, index) => ({ id: `q${index}`, label: `Q${index}`, required: true, ...each }) as never,
    );
    const closed = generate({ clarify: async () => ({ questions }) });
    await opened();
    await press('About the sea');
    await press('Generate poem');
    const controls = shown().querySelectorAll('qx-ai-questions :is(input, textarea, qx-select)');
    expect([...controls].map(({ localName }) => localName)).toEqual([
      'input',
      'textarea',
      'qx-select',
      'input',
    ]);
    // The button has the same name in the question step, where it hands in the answers.
    await press('Generate poem');
    expect(shown().textContent).toContain('Please provide: Q0, Q1, Q2, Q3.');
    await press('Back');
    await press('Cancel');
    expect(await closed).toBeUndefined();
  });

  it('shows what was made until it is kept, and goes back to the description', async () => {
    // The first call to keep rejects and later ones succeed, so one test covers both the error and
    // the retry.
    const keep = vi.fn(async () => undefined).mockRejectedValueOnce(new Error('The disk is full.'));
    const closed = generate({
      generate: async () => 'Waves',
      review: {
        subtitle: 'Read it.',
        view: PoemComponent,
        keepLabel: 'Keep poem',
        keepingSubtitle: '',
        keepingHeadline: '',
        canKeep: (poem) => poem === 'Waves',
        keep,
      },
    });
    await opened();
    await press('About the sea');
    await press('Generate poem');
    expect(shown().querySelector('qx-poem')?.textContent).toBe('Waves');
    // No example is pressed again before the next generation, so this also shows that the
    // description survived the way back.
    await press('Regenerate');
    expect(shown().querySelector('qx-poem')).toBeNull();
    await press('Generate poem');
    await press('Keep poem');
    // After the failure the dialog stays open with the result, and a second press is enough to
    // keep it.
    expect(shown().textContent).toContain('The disk is full.');
    await press('Keep poem');
    expect(await closed).toBe('Waves');
    expect(keep).toHaveBeenCalledTimes(2);
  });

  it('changes what is open, and keeps the instruction after a failure', async () => {
    // Only the first run fails; the second gives the result that closes the dialog.
    const run = vi.fn(async () => 'changed').mockRejectedValueOnce(new Error(''));
    const data = { title: 'Change', subtitle: '', placeholder: '', examples: ['Shorter '], run };
    const closed = openAiUpdateDialog(dialog, data);
    await opened();
    await press('Update with AI');
    expect(shown().textContent).toContain('Describe the change you want the AI to apply.');
    await press('Shorter');
    await press('Update with AI');
    expect(shown().textContent).toContain('AI update failed. Please try again.');
    await press('Update with AI');
    expect(await closed).toBe('changed');
    // Both calls must get the same prompt, which proves the instruction was kept after the
    // failure. It arrives without the trailing blank that the example has.
    const wanted = [{ prompt: 'Shorter' }, expect.any(AbortSignal)];
    expect(run.mock.calls).toEqual([wanted, wanted]);
  });

  it('adds an example below what somebody wrote, and puts it in place of another one', async () => {
    const run = vi.fn(() => Promise.resolve('changed'));
    const examples = ['Shorter', 'Longer'];
    const data = { title: 'Change', subtitle: '', placeholder: '', examples, run };
    const closed = openAiUpdateDialog(dialog, data);
    await opened();
    await press('Shorter');
    await press('Longer');
    const text = () => shown().querySelector('textarea')!;
    // `Longer` replaced `Shorter` because the text was nothing but another example.
    expect(text().value).toBe('Longer');
    text().value = 'Call it Waves.';
    // Setting a value from code fires no event, so the dialog would not learn of the text without
    // this one.
    text().dispatchEvent(new Event('input'));
    await settled();
    await press('Shorter');
    await press('Update with AI');
    await closed;
    // The written text stays on top and the example goes on a line of its own below it.
    const wanted = { prompt: 'Call it Waves.\nShorter' };
    expect(run).toHaveBeenCalledExactlyOnceWith(wanted, expect.any(AbortSignal));
  });

  it('can be left while the AI works, which ends the work', async () => {
    // A promise that the test settles itself, so the work is certain to be under way when the
    // dialog is left.
    const late = Promise.withResolvers<string>();
    let end: AbortSignal | undefined;
    const run = (_request: unknown, signal: AbortSignal) => {
      end = signal;
      return late.promise;
    };
    const data = { title: 'Change', subtitle: '', placeholder: '', examples: ['Shorter'], run };
    const closed = openAiUpdateDialog(dialog, data);
    await opened();
    await press('Shorter');
    await press('Update with AI');
    await press('Cancel update');
    // The answer arrives after the dialog was cancelled and must not become its result; the
    // aborted signal shows that the work was told to stop.
    late.resolve('changed');
    expect(await closed).toBeUndefined();
    expect(end?.aborted).toBe(true);
  });
});
