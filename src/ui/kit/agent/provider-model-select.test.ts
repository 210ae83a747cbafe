/*
 * Drives the agent and model picker through its inputs and its drawn list, and checks both what it
 * shows and what it emits. One helper creates the picker, records its four outputs in a single
 * ordered log, and hands back functions to change inputs, open the list and empty the log. Because
 * the log is shared by the outputs, the tests can check the order between them as well as the
 * values.
 */
import { TestBed } from '@angular/core/testing';

import { windowProviders } from '../../shell/window-providers';
import { agent } from './agent.fixture';
import { ProviderModelSelectComponent } from './provider-model-select';

/**
 * Its default `b:7b` is the second in the list and has no classification, while `a:7b` has one.
 * That lets the tests tell default order and filtering by purpose apart.
 */
const ollama = agent({
  model: 'b:7b',
  models: ['a:7b', 'b:7b'],
  modelClassifications: { 'a:7b': ['coding'] },
});
const openai = agent({
  id: 'PV2',
  providerName: 'OPENAI',
  active: true,
  hasApiKey: true,
  models: ['o'],
});

async function draw(inputs: Record<string, unknown>) {
  TestBed.configureTestingModule({ providers: windowProviders });
  const fixture = TestBed.createComponent(ProviderModelSelectComponent);
  const { componentInstance: picker } = fixture;
  const events: unknown[] = [];
  // The subscriptions come before the first inputs are set, so the very first values are logged
  // too.
  picker.effectiveProviderChange.subscribe((id) => events.push(['runs on', id]));
  picker.effectiveModelChange.subscribe((model) => events.push(['runs', model]));
  picker.providerIdChange.subscribe((id) => events.push(['provider', id]));
  picker.modelChange.subscribe((model) => events.push(['model', model]));
  const set = async (values: Record<string, unknown>) => {
    for (const [name, value] of Object.entries(values)) fixture.componentRef.setInput(name, value);
    await fixture.whenStable();
  };
  await set(inputs);
  const element = fixture.nativeElement as HTMLElement;
  return {
    element,
    set,
    /** What was emitted since the last call. */
    events: () => events.splice(0),
    // Clicks the picker's button and then looks through the whole document, not just the picker's
    // element, for the options.
    options: async () => {
      element.querySelector('button')?.click();
      await fixture.whenStable();
      return [...document.querySelectorAll<HTMLElement>('[role=option]')];
    },
  };
}

describe('qx-provider-model-select', () => {
  // The cases cover the reasons for an empty list, from no agents to agents that do not fit. The
  // last two differ in where the agents are lost: in one the owner passes none of those set up, in
  // the other the purpose rules out the one passed.
  it.each([
    [{ providers: null }, 'No AI providers configured'],
    [{ providers: [agent({ providerName: 'OPENAI', models: ['o'] })] }, 'No API key configured'],
    [{ providers: [agent({})] }, 'No verified model'],
    [{ providers: [], allProviders: [ollama] }, 'No agent qualifies for this'],
    [{ providers: [ollama], purpose: 'knowledge_retrieval' }, 'No agent qualifies for this'],
  ])('leads to the agents with %j', async (inputs, text) => {
    const { element } = await draw(inputs);
    expect(element.textContent).toContain(text);
    expect(element.querySelector('a')?.getAttribute('href')).toContain('/agents');
  });

  it('offers the models that fit the purpose, once models are classified', async () => {
    const labels = (options: HTMLElement[]) => options.map((option) => option.textContent.trim());
    const fitting = await draw({ providers: [ollama, openai], purpose: 'project_build' });
    expect(labels(await fitting.options())).toEqual(['Auto — currently Ollama · a:7b', 'a:7b']);
    // A press outside closes the first list, so that the click in the next `options()` opens it
    // afresh.
    document.body.dispatchEvent(new Event('pointerdown'));

    // Without classifications the purpose no longer filters: both models come back, the default
    // `b:7b` first, and so does OpenAI's `o`.
    const unclassified = { ...ollama, modelClassifications: {} };
    await fitting.set({ providers: [unclassified, openai] });
    expect(labels(await fitting.options())).toEqual([
      'Auto — currently OpenAI · o',
      'b:7b',
      'a:7b',
      'o',
    ]);
  });

  it('tells what runs: first of all, and then whenever it changes', async () => {
    const { events, set, options } = await draw({ providers: [] });
    expect(events()).toEqual([
      ['runs on', null],
      ['runs', null],
    ]);
    await set({ providers: [ollama, openai] });
    expect(events()).toEqual([
      ['runs on', 'PV2'],
      ['runs', 'o'],
    ]);
    // Index 0 is "Auto" and index 1 the default `b:7b`, so index 2 is `a:7b`.
    (await options())[2]?.click();
    // A label has no bearing on the choice; this call serves to wait until the effective values
    // have been emitted.
    await set({ ariaLabel: 'Agent' });
    // The choice is emitted during the click, and the effective values follow after the update,
    // hence this order.
    expect(events()).toEqual([
      ['provider', 'PV1'],
      ['model', 'a:7b'],
      ['runs on', 'PV1'],
      ['runs', 'a:7b'],
    ]);
    (await options())[0]?.click();
    await set({ ariaLabel: 'Agent and model' });
    // Only the first two entries are compared, as the effective values come after them in the log.
    expect(events().slice(0, 2)).toEqual([
      ['provider', null],
      ['model', null],
    ]);
  });

  // OpenAI is the active agent and would run under "Auto", but two failures and no completed build
  // of `o` move "Auto" to Ollama. Choosing PV2 by hand brings `o` back, and with it the warning.
  it('warns of a model that failed builds here, and lets "Auto" take a better one', async () => {
    const buildHistory = [{ model: 'o', completed: 0, modelFailures: 2 }];
    const { element, events, set } = await draw({ providers: [ollama, openai], buildHistory });
    expect(events()).toContainEqual(['runs on', 'PV1']);
    expect(element.querySelector('button')?.textContent).toContain('currently Ollama · b:7b');
    expect(element.querySelector('.warning')).toBeNull();
    await set({ providerId: 'PV2', buildWarningNote: 'Pick another.' });
    expect(element.querySelector('.warning')?.textContent).toMatch(
      /o has failed 2 builds.*build history\.\s+Pick another\./s,
    );
  });
});
