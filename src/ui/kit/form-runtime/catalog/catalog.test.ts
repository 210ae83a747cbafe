/*
 * Runs the catalog field against a fake bridge, with the test playing the form around it. `open`
 * creates the component, sets its inputs and returns helpers; each emitted choice is recorded in
 * `given` and set back as `value`, which the field needs to show it as selected. The cases cover
 * rendering after other answers change, choices missing from the catalog, paging on the server,
 * and the messages for sources with nothing to offer.
 */
import { TestBed } from '@angular/core/testing';

import { normalizeCatalogConfig } from '#shared/forms/catalog/catalog-config';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { CatalogRuntimeFieldComponent } from './catalog-runtime-field';
import type { CatalogSelection } from './catalog-selection';

const items = [
  { id: 'a', title: 'Sky', category: 'Blue', body: 'For {{name}}' },
  { id: 'b', title: 'Sand', category: 'Brown' },
];

describe('qx-catalog-runtime-field', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => (bridge = installFakeBridge()));
  afterEach(() => bridge.remove());

  async function open(catalog: object, inputs: object = {}) {
    const fixture = TestBed.createComponent(CatalogRuntimeFieldComponent);
    const page: HTMLElement = fixture.nativeElement;
    const given: CatalogSelection[] = [];
    // Sets inputs by name and waits until the fixture is stable, so the effects of the field have
    // run before the test goes on.
    const give = async (more: object) => {
      for (const [name, value] of Object.entries(more)) fixture.componentRef.setInput(name, value);
      await fixture.whenStable();
    };
    // Hands each choice back, as a form does.
    fixture.componentInstance.valueChange.subscribe((selection) => {
      given.push(selection);
      fixture.componentRef.setInput('value', selection);
    });
    // The preview is off unless a test brings its own, since `catalog` is spread last.
    const config = normalizeCatalogConfig({ preview: { mode: 'none' }, ...catalog });
    await give({ field: { key: 'design', label: 'Design', catalog: config }, ...inputs });
    const cards = () => [...page.querySelectorAll<HTMLElement>('[role=radio]')];
    return { page, given, give, cards, fixture };
  }

  it('keeps the choice filled with what is typed elsewhere, and tells nothing twice', async () => {
    const inline = { source: { type: 'inline', items } };
    const { given, give, cards, fixture } = await open(inline, { values: { name: 'Ada' } });
    cards()[0]?.click();
    await fixture.whenStable();
    await give({ values: { name: 'Bob', design: given[0] } });
    await give({ values: { name: 'Bob', design: given[1] } });
    cards()[0]?.click();
    expect(cards()[0]?.ariaChecked).toBe('true');
    expect(new Set(given.map(({ rendered }) => rendered))).toEqual(new Set(['For Ada', 'For Bob']));
    // Three are expected at most: the first click gives "For Ada", the new name gives "For Bob",
    // and the second click emits again because a click does so even for the selected card. Passing
    // the answer back among `values` adds none, since the field leaves its own key out when it
    // renders.
    expect(given.length).toBeLessThan(4);
  });

  it('keeps a choice that the catalog no longer has', async () => {
    const value = { id: 'gone', title: 'Old', body: 'Dear {{name}}' };
    const source = { type: 'inline', items };
    const { given } = await open({ source }, { value, values: { name: 'Ada' } });
    // The id is in neither the list nor an earlier pick, so the item is rebuilt from the stored
    // value. That value has no `rendered`, which is why the field emits without a click.
    expect(given.at(-1)).toMatchObject({ id: 'gone', title: 'Old', rendered: 'Dear Ada' });
  });

  it('asks the source for each page, and shows the answer to the last question', async () => {
    const answers: ((answer: object) => void)[] = [];
    // Each request stays open until the test calls its resolver, so the test decides when an
    // answer arrives.
    bridge.answer('apps:http-request', () => new Promise((resolve) => answers.push(resolve)));
    const source = {
      type: 'url',
      mode: 'server',
      url: 'https://example.com/list',
      itemsPath: 'data',
      totalPath: 'total',
      queryKeys: { page: 'p', search: 'q' },
    };
    const { page, cards, fixture } = await open({ source });
    answers[0]?.({ json: { total: 25, data: items } });
    // The cards must be there before the clicks: a total of 25 against 2 shown items is what
    // brings up the paging.
    await vi.waitFor(() => expect(cards()).toHaveLength(2));
    for (let turn = 0; turn < 2; turn++) {
      page.querySelector<HTMLElement>('[aria-label="Next page"]')?.click();
    }
    await fixture.whenStable();
    answers.at(-1)?.({ json: { total: 25, data: [{ id: 'last', title: 'Last' }] } });
    answers[0]?.({ json: { total: 25, data: items } });
    await vi.waitFor(() => expect(cards().map((card) => card.textContent)).toHaveLength(1));
    expect(cards()[0]?.textContent).toContain('Last');
    // Two steps forward end at "2", so the first page is sent as 0; the value travels as text.
    expect(bridge.payloadsOf('apps:http-request').at(-1)).toMatchObject({ params: { p: '2' } });
  });

  it.each([
    [{ type: 'url' }, 'This catalog has no source URL configured.'],
    [{ type: 'templates' }, 'This field has no template collection selected yet.'],
    [{ type: 'connector' }, 'This picker has no connector capability configured.'],
    [{ type: 'inline' }, 'No options have been published for this field yet.'],
  ])('says why %o has nothing to offer', async (source, reason) => {
    // The bridge needs no answers here: the url, templates and connector sources are turned down
    // for their missing settings before a request is made.
    const { page } = await open({ source });
    await vi.waitFor(() => expect(page.textContent).toContain(reason));
    // An inline source has nothing to load again, so it is the one case without the button.
    expect(page.textContent?.includes('Try again')).toBe(source.type !== 'inline');
  });
});
