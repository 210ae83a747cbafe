/*
 * Draws the whole composer in the document and drives it as a user would, with key presses, input
 * events, picked and dropped files and clicks. The bridge and the list of agents are replaced, so
 * a test decides what they answer and when the agents count as loaded. The tests then compare what
 * the page shows with what the owner was told through the outputs, and with the expanded text that
 * would go to the agent.
 */
import { Dialog } from '@angular/cdk/dialog';
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { of } from 'rxjs';

import { IPC } from '#shared/channels';

import { ProviderStore } from '../../services/provider-store';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { shownToasts } from '../../services/window.fixture';
import { windowProviders } from '../../shell/window-providers';
import { MAX_COMPOSER_ATTACHMENT_BYTES } from './attachments/composer-attachment';
import { PromptComposerComponent } from './prompt-composer';

/**
 * The model's name contains the id, so the text of the agent select tells which agent was picked.
 * What is given replaces the defaults.
 */
const agent = (id: string, given: object = {}) => ({
  id,
  providerName: 'OLLAMA',
  models: [`model of ${id}`],
  modelClassifications: {},
  ...given,
});

describe('qx-prompt-composer', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer(IPC.mentions.catalog, () =>
      ['Deploy site', 'Deploy docs', 'Report'].map((title) => ({ kind: 'app', id: title, title })),
    );
  });
  afterEach(() => {
    bridge.remove();
    // The spies sit on a shared prototype and on an injected service, and would otherwise last
    // into later tests.
    vi.restoreAllMocks();
  });

  // Mounts the composer and returns handles to it. The subscriptions are made before the inputs
  // are set, so nothing that is emitted during the first render is missed.
  async function draw(inputs: Record<string, unknown> = {}) {
    const providers = signal<unknown[]>([agent('PV1'), agent('PV2', { active: true })]);
    const loaded = signal(false);
    TestBed.configureTestingModule({
      providers: [...windowProviders, { provide: ProviderStore, useValue: { providers, loaded } }],
    });
    const fixture = TestBed.createComponent(PromptComposerComponent);
    const composer = fixture.componentInstance;
    // One entry for each report to the owner: the text, then the names of the files. This works
    // because the composer emits the text first and the files right after it; in the other order
    // the names would land in the entry before.
    const told: unknown[][] = [];
    composer.valueChange.subscribe((text) => told.push([text]));
    composer.attachmentsChange.subscribe((files) =>
      told.at(-1)?.push(...files.map(({ name }) => name)),
    );
    const chosen: unknown[] = [];
    composer.providerId.subscribe((id) => chosen.push(id));
    composer.model.subscribe((model) => chosen.push(model));
    for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
    const element = fixture.nativeElement as HTMLElement;
    // An element outside the document can't take the focus.
    document.body.append(element);
    await fixture.whenStable();
    const field = element.querySelector('textarea')!;
    field.focus();
    return {
      composer,
      field,
      element,
      told,
      chosen,
      providers,
      loaded,
      settled: () => fixture.whenStable(),
      agents: () => element.querySelector('qx-provider-model-select')?.textContent.trim(),
      async type(text: string) {
        // Puts the caret behind the new text, as typing does. A change made by script fires no
        // "input" event, so the next line sends one.
        field.setRangeText(text, field.selectionStart, field.selectionEnd, 'end');
        field.dispatchEvent(new Event('input'));
        await fixture.whenStable();
      },
      /** Answers whether the key is left to the field. */
      async press(key: string) {
        // False when a listener called preventDefault, which means that the composer used the key.
        const isLeft = field.dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true }));
        await fixture.whenStable();
        field.dispatchEvent(new KeyboardEvent('keyup', { key }));
        await fixture.whenStable();
        return isLeft;
      },
      async attach(...files: File[]) {
        const picker = element.querySelector<HTMLInputElement>('input[type=file]')!;
        // A script can't put a plain array into the input's own property, so it is covered on this
        // one element. It stays configurable so that attach can be called again.
        Object.defineProperty(picker, 'files', { value: files, configurable: true });
        picker.dispatchEvent(new Event('change'));
        await fixture.whenStable();
        await vi.waitFor(() => expect(element.querySelector('qx-loader')).toBeNull());
        await fixture.whenStable();
      },
      toasts: shownToasts,
    };
  }

  it('names an item by keyboard, and tells the agent what it stands for', async () => {
    const { composer, field, element, type, press } = await draw();
    const active = () => element.querySelector('.is-active .title')?.textContent;
    await type('Run @dep');
    // The catalogue comes over the bridge asynchronously, so the menu may fill later than the key
    // press. "dep" matches two of the three titles, and equals keep the catalogue's order.
    await vi.waitFor(() => expect(active()).toBe('Deploy site'));
    expect(await press('ArrowDown')).toBe(false);
    expect(active()).toBe('Deploy docs');
    expect(field.getAttribute('aria-activedescendant')).toBe(
      element.querySelector('.is-active')?.id,
    );
    expect(await press('Enter')).toBe(false);
    expect(field.value).toBe('Run @Deploy docs ');
    // The menu closed with the choice, so the same key now belongs to the field again.
    expect(await press('Enter')).toBe(true);

    bridge.answer(IPC.mentions.resolve, () => [{ kind: 'app', title: 'Deploy docs', detail: '…' }]);
    expect(await composer.expandedValue()).toContain('### App: Deploy docs');
    element.querySelector<HTMLElement>('qx-mention-chips button')?.click();
    expect(field.value).toBe('Run ');
    // With its name gone from the text the reference no longer counts, and the text comes back as
    // it is.
    expect(await composer.expandedValue()).toBe('Run ');
  });

  it('attaches what it can, and names what it cannot', async () => {
    // Kept so that the spy can still read the other files. The spy is a plain function, not an
    // arrow, because it needs the reader as "this".
    const readAsText = FileReader.prototype.readAsText;
    vi.spyOn(FileReader.prototype, 'readAsText').mockImplementation(function (
      this: FileReader,
      file,
    ) {
      if (file instanceof File && file.name === 'bad.txt') throw new Error('gone');
      readAsText.call(this, file);
    });
    const { told, toasts, attach, element, settled } = await draw({
      value: 'Look',
      attachedFiles: [{ name: 'old.txt', mimeType: 'text/plain', size: 1, kind: 'text' }],
    });
    const sized = (name: string, size: number) => new File([new Uint8Array(size)], name);
    // One byte over the limit is refused, exactly the limit is taken. The file that fails to read
    // stands between them and must not stop the one after it.
    await attach(
      sized('big.txt', MAX_COMPOSER_ATTACHMENT_BYTES + 1),
      sized('bad.txt', 1),
      sized('fits.txt', MAX_COMPOSER_ATTACHMENT_BYTES),
    );
    element.querySelector<HTMLElement>('[aria-label="Remove old.txt"]')?.click();
    await settled();
    // The three files make one report, not one each, and the file that was there before comes
    // first. The second report is the removal.
    expect(told).toEqual([
      ['Look', 'old.txt', 'fits.txt'],
      ['Look', 'fits.txt'],
    ]);
    expect(toasts()).toEqual([
      'File too large: "big.txt" exceeds the 5 MB limit and was skipped.',
      expect.stringContaining('"bad.txt" could not be read.'),
    ]);
  });

  it('gives its owner no text before all files are read', async () => {
    const { composer, element, told } = await draw({ value: 'Look' });
    const drop = new Event('drop', { cancelable: true });
    const files = [new File(['x'], 'late.txt')];
    // A plain event has no dataTransfer, so it is added by hand. Nothing is awaited between the
    // drop and the next call: expandedValue itself has to wait for the reading, and the owner must
    // know of the file by the time it resolves.
    element.querySelector('.box')?.dispatchEvent(Object.assign(drop, { dataTransfer: { files } }));
    expect(await composer.expandedValue()).toBe('Look');
    expect(told).toEqual([['Look', 'late.txt']]);
  });

  it('replaces the text by a saved prompt', async () => {
    const { field, told, element, settled } = await draw({ value: 'old text' });
    const open = vi.spyOn(TestBed.inject(Dialog), 'open');
    // The dialog closes at once with this prompt; the composer gets no more of a dialog than that.
    open.mockReturnValue({ closed: of({ content: 'new text' }) } as never);
    [...element.querySelectorAll('button')]
      .find((button) => button.textContent.includes('Prompts'))
      ?.click();
    await settled();
    expect(field.value).toBe('new text');
    // A single report, because the new text goes through the field and its "input" event like
    // typed text.
    expect(told).toEqual([['new text']]);
    expect(document.activeElement).toBe(field);
  });

  it('gives "Auto" to its owner in place of an agent that was removed', async () => {
    const { agents, chosen, loaded, settled } = await draw({ providerId: 'gone', model: 'a' });
    // An agent that isn't in the list may only be one that hasn't arrived yet, so the choice
    // stands until the list is loaded.
    expect(chosen).toEqual([]);
    loaded.set(true);
    await settled();
    expect(chosen).toEqual([null, null]);
    // "Auto" names the agent marked as active, which is PV2.
    expect(agents()).toContain('Auto — currently Ollama · model of PV2');
  });

  it.each([
    ['PV1', 'model of PV1'],
    // None of them can work, so the others stay.
    ['none', 'model of PV2'],
  ])('offers the agents that its owner prefers: %s', async (preferred, model) => {
    // With PV1 preferred its model shows although PV2 is the active one.
    const providerPreference = ({ id }: { id: string }) => id === preferred;
    expect((await draw({ providerPreference })).agents()).toContain(model);
  });

  it('offers the others when no model of the preferred agents was classified for the work', async () => {
    const { agents, providers, settled } = await draw({
      providerPreference: ({ id }: { id: string }) => id === 'PV1',
    });
    const classified = (id: string, capability: string) =>
      agent(id, { modelClassifications: { [`model of ${id}`]: [capability] } });
    // Until now neither had classifications, so PV1 would do. An embedding model can't do the
    // default purpose, "automation", so the preference gives way to PV2.
    providers.set([classified('PV1', 'embedding'), classified('PV2', 'general')]);
    await settled();
    expect(agents()).toContain('model of PV2');
  });

  it('warns from 10,001 characters on', async () => {
    const { element, type } = await draw({ value: 'x'.repeat(10_000) });
    const counter = element.querySelector('.counter');
    expect(counter?.textContent).toBe('10,000 / 12,000');
    // The limit itself is not yet long: 10,000 is not greater than 10,000, and the next character
    // makes it 10,001.
    expect(counter?.classList.contains('is-long')).toBe(false);
    await type('x');
    expect(counter?.classList.contains('is-long')).toBe(true);
  });
});
