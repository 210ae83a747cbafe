/*
 * Drives the panel for local models through a fake bridge and the real DOM. `open` creates the
 * panel, records what it emits and returns helpers that click and type by label and then let
 * everything settle. Tests change the answers of the bridge before or between these steps and send
 * progress and queue events as the main process would. What they check is the text, the toasts,
 * the emitted values and the payloads sent.
 */
import { TestBed } from '@angular/core/testing';

import type { OllamaCatalogModel } from '#shared/records/local-model';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { shownToasts } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { OllamaSetupPanelComponent } from './ollama-setup-panel';

/**
 * The category `coder` matters to the tests: it leads to the suggestions `general` and `coding`
 * and is sent along with a check.
 */
const entry = (tag: string, more: Partial<OllamaCatalogModel> = {}): OllamaCatalogModel => ({
  tag,
  name: `Model ${tag}`,
  description: 'Answers questions.',
  sizeBytes: 5_000_000_000,
  parameterSize: '7B',
  minRamGb: 8,
  category: 'coder',
  isDefault: false,
  isInstalled: false,
  compatibilityRating: 'optimal',
  ...more,
});

describe('qx-ollama-setup-panel', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // The catalogue handler reads this at each call, so a reload sees what a pull or a test has
  // changed.
  let models: OllamaCatalogModel[];
  beforeEach(() => {
    bridge = installFakeBridge();
    // The default model is second, so a test can tell it from simply the first in the list.
    models = [entry('phi4'), entry('gemma2:2b', { isDefault: true })];
    bridge.answer('ollama:checkHealth', () => ({ reachable: true, isLocalTarget: true }));
    bridge.answer('ollama:getCatalog', () => ({
      models,
      systemRamGb: 16,
      vramGb: null,
      targetBaseUrl: 'http://localhost:11434',
      runtimeVersion: '1',
    }));
    // An estimate without a rating raises no question, so a pull goes ahead at once.
    bridge.answer('ollama:estimateCustomTag', () => ({}));
    // Marks the model as installed before it answers; the catalogue read after the pull then
    // contains it, and the panel can report the new tag.
    bridge.answer('ollama:pullModel', (payload) => {
      const { tag } = Object(payload);
      models = models.map((each) => (each.tag === tag ? { ...each, isInstalled: true } : each));
      return { tag };
    });
  });
  afterEach(() => bridge.remove());

  async function open(inputs: Record<string, unknown> = {}) {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixture = TestBed.createComponent(OllamaSetupPanelComponent);
    for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
    const panel: HTMLElement = fixture.nativeElement;
    // Forms submit only while they are in the document, and the button search below covers the
    // whole document.
    document.body.append(panel);
    // Both outputs write into one list, so a test can check their order as well as their values.
    const told: unknown[] = [];
    const { componentInstance } = fixture;
    componentInstance.installedModelsChanged.subscribe((tags) => told.push(tags));
    componentInstance.classificationRequested.subscribe((request) => told.push(request));
    // One answer can set off the next request, as the health check does with the catalogue, so a
    // single wait would stop halfway. Each of the five rounds lets timers and then Angular finish.
    const settle = async () => {
      for (let round = 0; round < 5; round++) {
        await new Promise((resolve) => setTimeout(resolve));
        await fixture.whenStable();
      }
    };
    await settle();
    const buttons = () => [...document.querySelectorAll('button')];
    // In the same order as `buttons`, so an index into one fits the other. An `aria-label` goes
    // before the visible text.
    const labels = () => buttons().map((each) => each.ariaLabel ?? each.textContent.trim());
    return {
      told,
      settle,
      labels,
      component: componentInstance,
      text: () => panel.textContent,
      toasts: shownToasts,
      async click(label: string) {
        // Takes the last of several buttons with the same label. If there is none, the index is
        // -1, the button undefined, and the expectation lists the labels that do exist.
        const button = buttons()[labels().lastIndexOf(label)];
        expect(button, `${label} of ${labels().join()}`).toBeDefined();
        button?.click();
        await settle();
      },
      async type(label: string, text: string) {
        const field = [...panel.querySelectorAll('input')].find(
          (each) => (each.ariaLabel ?? each.labels?.[0]?.textContent) === label,
        );
        if (!field) throw new Error(`There is no field "${label}".`);
        field.value = text;
        // Setting the value from a script fires no event, and without one the panel would not
        // learn of the text.
        field.dispatchEvent(new Event('input'));
        await settle();
        return field;
      },
    };
  }

  // The runtime is unreachable in both cases; only whether the address is on this machine decides
  // about the offer. The address given as input has to reach the check, which runs exactly once.
  it.each([
    [true, true],
    [false, false],
  ])('offers to install what is missing on this machine: %s', async (isLocalTarget, offered) => {
    bridge.answer('ollama:checkHealth', () => ({ reachable: false, isLocalTarget }));
    const { text, labels } = await open({ baseUrl: 'http://example.test' });
    expect(text()).toContain("Ollama isn't running yet.");
    expect(labels().includes('Auto-install local Ollama')).toBe(offered);
    expect(bridge.payloadsOf('ollama:checkHealth')).toEqual([{ baseUrl: 'http://example.test' }]);
  });

  it.each([
    [{}, 'on the Agents page'],
    [{ baseUrl: '' }, 'from the Base URL field'],
  ])('says where to connect another server: %o', async (inputs, place) => {
    bridge.answer('ollama:checkHealth', () => ({ reachable: false, isLocalTarget: true }));
    const { text } = await open(inputs);
    expect(text()).toContain(`connect a remote Ollama server ${place}.`);
  });

  it('follows the installation of the runtime to its end, and keeps its failure in view', async () => {
    bridge.answer('ollama:checkHealth', () => ({ reachable: false, isLocalTarget: true }));
    bridge.answer('ollama:installRuntime', () => Promise.reject(new Error('Run this instead')));
    const { click, text, toasts, settle, labels } = await open();
    await click('Auto-install local Ollama');
    expect(toasts()).toEqual(['Ollama setup did not finish: Run this instead']);
    expect(text()).toContain('Run this instead');

    // `reply` hands over the whole result with its error code, where `answer` gives only a value.
    // A timeout is not taken as the end of the installation: the panel goes on waiting for events.
    bridge.reply('ollama:installRuntime', () => ({
      ok: false,
      error: { code: 'TIMEOUT', message: 'Too late' },
    }));
    await click('Auto-install local Ollama');
    expect(text()).toContain('Still setting up Ollama');
    // Has to change before the `ready` event, because the models can only appear once the runtime
    // is found reachable.
    bridge.answer('ollama:checkHealth', () => ({ reachable: true, isLocalTarget: true }));
    const ready = { status: 'ready', percent: 100, message: 'Ollama is ready.' } as const;
    bridge.tell('event:ollama-runtime-progress', ready);
    await settle();
    expect(labels()).toContain('Install Model phi4');
  });

  it('tells of the new model before it asks what the model is for', async () => {
    const { click, told, toasts } = await open();
    await click('Install Model phi4');
    expect(toasts()).toEqual(['Model installed: phi4 is ready to use — checking what it can do.']);
    // The installed tags come first, so whoever listens already knows the model when asked to
    // classify it.
    expect(told).toEqual([['phi4'], { model: 'phi4', suggestions: ['general', 'coding'] }]);
  });

  it('says why a pull failed, unless the user has cancelled it', async () => {
    // Held open by hand, so that progress and the cancelling fall within a running pull.
    const { promise, reject } = Promise.withResolvers<never>();
    bridge.answer('ollama:pullModel', () => promise);
    const { click, text, toasts, settle } = await open();
    await click('Install Model phi4');
    const progress = { tag: 'phi4', status: 'pulling layers', percent: 40 };
    bridge.tell('event:ollama-pull-progress', progress);
    // Another model's progress must not show here: the figure stays at 40, not 90.
    bridge.tell('event:ollama-pull-progress', { ...progress, tag: 'other', percent: 90 });
    await settle();
    expect(text()).toMatch(/pulling layers\s*40%/);
    await click('Cancel the installation of Model phi4');
    expect(bridge.payloadsOf('ollama:cancelPull')).toEqual([{ tag: 'phi4' }]);
    // A cancelled pull also ends in a rejection, but one the user asked for, so no toast may
    // appear.
    reject(new Error('Cancelled.'));
    await settle();
    expect(toasts()).toEqual([]);

    // The same model fails again, now without being cancelled. The earlier cancelling must not
    // silence this error.
    bridge.answer('ollama:pullModel', () => Promise.reject(new Error('No space left.')));
    await click('Install Model phi4');
    expect(toasts()).toEqual(['Install did not finish: No space left.']);
  });

  it('installs any tag that a model can have, after a question when it is too large', async () => {
    bridge.answer('ollama:estimateCustomTag', () => ({
      compatibilityRating: 'exceeds_ram',
      minRamGb: 60,
      systemRamGb: 16,
      vramGb: null,
    }));
    const { type, click, toasts } = await open();
    // A tag cannot contain a blank. The text stays in the field so that the user can correct it.
    const field = await type('Install a custom Ollama tag', 'a b');
    field.form?.requestSubmit();
    expect(toasts()[0]).toContain('Invalid model tag');
    expect(field.value).toBe('a b');

    // Outer blanks are dropped before the pull. The estimate asks for 60 GB where the machine has
    // 16, so nothing may be sent until the question is answered.
    await type('Install a custom Ollama tag', ' team/own:q4 ');
    field.form?.requestSubmit();
    await vi.waitFor(() => expect(document.body.textContent).toContain("likely won't run"));
    expect(bridge.payloadsOf('ollama:pullModel')).toEqual([]);
    await click('Install anyway');
    expect(bridge.payloadsOf('ollama:pullModel')).toEqual([{ tag: 'team/own:q4' }]);
  });

  it('installs the model to begin with', async () => {
    const { component } = await open();
    // The caller learns from `true` that the model is there; the setup page accepts no other value
    // as success.
    expect(await component.installDefaultModel()).toBe(true);
    expect(bridge.payloadsOf('ollama:pullModel')).toEqual([{ tag: 'gemma2:2b' }]);
  });

  it('tells the outcome of the checks that were asked for here', async () => {
    // Replaced before the panel opens, so the model is installed from the start. With an empty set
    // of classifications it is shown as needing one.
    models = [entry('phi4', { isInstalled: true })];
    const { click, text, toasts, settle } = await open({ classifications: {} });
    expect(text()).toContain('Needs classification');
    // The queue adds `:latest` to a tag that the catalogue writes without it, and the panel has to
    // match the two.
    bridge.tell('event:ollama-qualification-queue', { running: 'phi4:latest', pending: [] });
    await settle();
    expect(text()).toContain('Checking what this model can do…');
    bridge.tell('event:ollama-qualification-queue', { running: null, pending: [] });
    await settle();

    const failed = {
      tag: 'phi4',
      baseUrl: 'http://localhost:11434',
      profile: null,
      error: 'It is gone.',
    };
    // The same failure is told twice. Nobody has asked for a check here yet, so the first one
    // passes without a toast; after "Check now" it is reported.
    bridge.tell('event:ollama-qualification-changed', failed);
    expect(toasts()).toEqual([]);
    bridge.accept('ollama:qualifyModel');
    await click('Check now');
    expect(bridge.payloadsOf('ollama:qualifyModel')).toEqual([{ tag: 'phi4', category: 'coder' }]);
    bridge.tell('event:ollama-qualification-changed', failed);
    expect(toasts()).toEqual(['Could not check this model: It is gone.']);
  });
});
