/*
 * Drives the form runtime through its page, as a user and a host would: it types into controls,
 * presses buttons by name, sets inputs, and reads the page, the emitted runs and the requests that
 * reached the fake bridge. A test mounts its form with `open` and awaits `opened` before it
 * touches the page, because the form is drawn from its inputs only by then. Storage is emptied and
 * the bridge replaced before each test, so no draft or answer passes from one to the next.
 */
import { TestBed } from '@angular/core/testing';

import { normalizeCatalogConfig } from '#shared/forms/catalog/catalog-config';
import { act, calculate, field, layout, rule, when } from '#shared/forms/form.fixture';
import type { AppFormField, FormLayout } from '#shared/records/app';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { FormRuntimeComponent } from './form-runtime';
import type { FormRunPayload } from './form-session';

describe('qx-form-runtime', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => {
    bridge = installFakeBridge();
    localStorage.clear();
    // The form scrolls to a mistake and to the top of a new step. Nothing here depends on the
    // scrolling itself, so a stub is enough.
    Element.prototype.scrollIntoView = () => undefined;
    // Says yes to whatever media query is asked, so reduced motion counts as wanted and the form
    // scrolls without animation.
    vi.stubGlobal('matchMedia', () => ({ matches: true }));
  });
  afterEach(() => {
    bridge.remove();
    vi.unstubAllGlobals();
  });

  // Mounts a form and returns the handles to work it. The subscription to `run` comes before the
  // first inputs are set, so `runs` holds each payload from the start, in order.
  function open(fields: readonly AppFormField[], form: FormLayout | null = null, inputs = {}) {
    const fixture = TestBed.createComponent(FormRuntimeComponent);
    const runs: FormRunPayload[] = [];
    fixture.componentInstance.run.subscribe((payload) => runs.push(payload));
    const page: HTMLElement = fixture.nativeElement;
    // Sets inputs by name and waits until effects and drawing have settled. Tests call it again
    // later to act as the host that hands over a result, a prefill or a finished run.
    const give = async (more: object) => {
      for (const [name, value] of Object.entries(more)) fixture.componentRef.setInput(name, value);
      await fixture.whenStable();
    };
    // Throws with the text of the page, so a failing test tells what was shown instead. It also
    // means that reading a control with `textOf` proves that it is there.
    const find = <Found extends HTMLElement>(selector: string): Found => {
      const found = page.querySelector<Found>(selector);
      if (!found) throw new Error(`There is no ${selector} in: ${page.textContent}`);
      return found;
    };
    return {
      page,
      runs,
      give,
      fixture,
      opened: give({ fields, layout: form, ...inputs }),
      // The id of a control ends in a dash and its path, such as `-tasks[0].what` for a member of
      // a row. The dash keeps `name` from also matching a longer key like `surname`.
      textOf: (key: string) => find<HTMLInputElement>(`[id$="-${key}"]`).value,
      async type(key: string, text: string) {
        const control = find<HTMLInputElement>(`[id$="-${key}"]`);
        control.value = text;
        // Setting `value` from code fires no event, so the form would not notice the text without
        // this one.
        control.dispatchEvent(new Event('input', { bubbles: true }));
        await fixture.whenStable();
      },
      async press(name: string) {
        const buttons = [...page.querySelectorAll('button')];
        // Part of the label or text is enough, and the first match in page order wins. A name must
        // therefore not occur in an earlier button; with several rows, a number such as `task 2`
        // tells them apart.
        const button = buttons.find((each) =>
          `${each.getAttribute('aria-label') ?? ''} ${each.textContent}`.includes(name),
        );
        if (!button) throw new Error(`There is no button "${name}".`);
        button.click();
        await fixture.whenStable();
      },
    };
  }

  it('shows the design again once something is entered after a run', async () => {
    const items = [{ id: 'a', title: 'Plain', body: 'Dear {{name}}' }];
    const catalog = normalizeCatalogConfig({ source: { type: 'inline', items } });
    const form = open(
      [field('name'), field('design', { type: 'catalog', catalog })],
      layout({ mode: 'workbench' }),
    );
    await form.opened;
    // The design and the result share the last place of the side column, so the tag name found
    // there tells which one is shown.
    const side = () => form.page.querySelector('.side > :last-child')?.localName;
    expect(side()).toBe('qx-catalog-preview');
    // A result arrives while the entries stay the same, so `showsResult` is computed anew as true.
    await form.give({ result: 'Dear Ada' });
    expect(side()).toBe('qx-form-result');
    // Typing changes the entries, which makes the same computation give false. The result is only
    // covered: its tab brings it back.
    await form.type('name', 'Bo');
    expect(side()).toBe('qx-catalog-preview');
    await form.press('Latest result');
    expect(side()).toBe('qx-form-result');
    await form.press('Preview');
    // The start of a run is news too. It brings the result forward even though the preview was
    // chosen by hand just before.
    await form.give({ submitting: true });
    expect(side()).toBe('qx-form-result');
  });

  it('runs with what was typed, and calculates meanwhile', async () => {
    const form = open(
      [
        field('net', { type: 'number' }),
        field('tax', { type: 'number' }),
        field('sum'),
        field('secret', { type: 'password' }),
      ],
      layout({ calculations: [calculate('sum', 'sum', ['net', 'tax'])] }),
    );
    await form.opened;
    await form.type('net', '10');
    await form.type('tax', '2.5');
    expect(form.textOf('sum')).toBe('12.5');
    await form.press('Submit');
    // The payload is awaited before `run` is emitted, since files may have to be read, so the run
    // can come later than the press.
    await vi.waitFor(() => expect(form.runs).toHaveLength(1));
    // The sum is shown as the text 12.5 but sent as a number. A password left alone is sent as an
    // empty string, not left out.
    expect(form.runs[0]).toEqual({
      values: { net: 10, tax: 2.5, sum: 12.5, secret: '' },
      attachments: [],
    });
  });

  it('gives back what a reset took away', async () => {
    const form = open([field('note')]);
    await form.opened;
    await form.type('note', 'long story');
    await form.press('Reset');
    expect(form.textOf('note')).toBe('');
    await form.press('Undo reset');
    expect(form.textOf('note')).toBe('long story');
  });

  it('leads to the first mistake, also on another step and in a folded row', async () => {
    const people = field('people', {
      type: 'array',
      label: 'People',
      page: 'one',
      initialItems: 2,
      itemFields: [field('first', { required: true })],
    });
    const pages = [
      { id: 'one', title: 'One' },
      { id: 'two', title: 'Two' },
    ];
    const form = open([people, field('end', { page: 'two' })], layout({ pages }));
    await form.opened;
    // Fills the first of the two rows, so the only mistake left on this step is in the second.
    await form.type('people[0].first', 'Ada');
    // The name comes out as `People 2`, the button that folds the second row. One member of the
    // two rows is left on the page afterwards.
    await form.press('Person 2'.replace('Person', 'People'));
    expect(form.page.querySelectorAll('[data-validation-path]')).toHaveLength(1);
    // The step must not change. The folded row has to open before its field can take the focus,
    // which is why the form seeks the mistake first and looks for its place after drawing. Paths
    // count rows from zero and messages from one: `people[1]` is item 2.
    await form.press('Next');
    expect(form.page.textContent).toContain('Step 1 of 2');
    expect(form.page.textContent).toContain('first is required in item 2.');
    expect(document.activeElement?.id).toContain('people[1].first');
    await form.type('people[1].first', 'Grace');
    expect(form.page.textContent).not.toContain('is required');
    await form.press('Next');
    expect(form.page.textContent).toContain('Step 2 of 2');
  });

  it('says what was answered between its fields', async () => {
    const helpText = 'Dear {{ who.name }}, {{ nobody }}';
    const form = open([
      field('who', { key: 'who.name' }),
      field('note', { type: 'notice', helpText }),
    ]);
    await form.opened;
    await form.type('who.name', 'Ada');
    // The placeholder finds its answer by the dotted key. One that matches no field stays as
    // written, braces included.
    expect(form.page.textContent).toContain('Dear Ada, {{ nobody }}');
  });

  it('stays on the only page that a form beside its result has', async () => {
    const pages = [
      { id: 'one', title: 'One', review: true },
      { id: 'two', title: 'Two' },
    ];
    const form = open([field('a', { page: 'two' })], layout({ mode: 'split', pages }));
    await form.opened;
    // The button asks for the other page, yet the text for an empty answer is still there
    // afterwards, so the form has not moved.
    await form.press('Change Two');
    expect(form.page.textContent).toContain('Not provided');
  });

  it('keeps each row together while others go and move', async () => {
    const tasks = field('tasks', {
      type: 'array',
      label: 'Tasks',
      allowReorder: true,
      allowDuplicate: true,
      maxItems: 3,
      itemFields: [field('what'), field('state', { readOnly: true, defaultValue: 'new' })],
    });
    const form = open([tasks]);
    await form.opened;
    expect(form.page.textContent).toContain('No tasks added yet');
    for (const [index, what] of ['a', 'b'].entries()) {
      await form.press('Add task');
      await form.type(`tasks[${index}].what`, what);
    }
    // Each of the two rows has one read-only input, the `state`.
    expect(form.page.querySelectorAll('input:read-only')).toHaveLength(2);
    // Buttons count rows from one, paths from zero. Moving the second up turns a, b into b, a;
    // duplicating the second then gives b, a, a. That reaches `maxItems`, so no more can be added,
    // and removing the first leaves a, a.
    await form.press('Move task 2 up');
    await form.press('Duplicate task 2');
    expect([0, 1, 2].map((row) => form.textOf(`tasks[${row}].what`))).toEqual(['b', 'a', 'a']);
    expect(form.page.querySelector<HTMLButtonElement>('.add')?.disabled).toBe(true);
    await form.press('Remove task 1');
    expect([0, 1].map((row) => form.textOf(`tasks[${row}].what`))).toEqual(['a', 'a']);
  });

  it('keeps a draft, but no secret of it', async () => {
    const fields = [
      field('note'),
      field('pin', { type: 'pin' }),
      field('copy'),
      field('day', { defaultSource: { type: 'static', value: 'x' } }),
    ];
    // Copies the pin into a plain text field, so the secret stands in a second place that is not
    // marked as one.
    const copies = rule('copies', [], [act('copy-value', 'copy', { sourceFieldId: 'pin' })]);
    const kept = layout({ rules: [copies] });
    const first = open(fields, kept, { draftKey: 'A1' });
    await first.opened;
    await first.type('note', 'half');
    await first.type('pin', '9731');
    first.fixture.destroy();
    // Searches all of the storage: leaving out only the `pin` field would still keep the digits
    // through `copy`.
    expect(JSON.stringify({ ...localStorage })).not.toContain('9731');

    // Nobody has entered the first value of a field: it may be another one by now.
    const later = fields.with(
      3,
      field('day', { defaultSource: { type: 'static', value: 'today' } }),
    );
    const second = open(later, kept, { draftKey: 'A1' });
    await second.opened;
    expect(['note', 'pin', 'day'].map(second.textOf)).toEqual(['half', '', 'today']);
    const prefill = { token: 1, values: { day: 'Monday', other: 1 } };
    await second.give({ prefill });
    // A prefill replaces what was there rather than adding to it: the note from the draft is gone,
    // though the prefill does not name it.
    expect([second.textOf('note'), second.textOf('day')]).toEqual(['', 'Monday']);
    await second.type('day', 'Friday');
    // A new object with the same token. The effect runs again but finds token 1 already taken, so
    // Monday does not overwrite Friday.
    await second.give({ prefill: { ...prefill } });
    expect(second.textOf('day')).toBe('Friday');
    second.fixture.destroy();

    // These fields have `x` as the first value of `day` again. Friday was typed, so here the draft
    // wins over it.
    const other = open(fields, kept, { draftKey: 'A1' });
    await other.opened;
    expect(other.textOf('day')).toBe('Friday');
    await other.press('Submit');
    await vi.waitFor(() => expect(other.runs).toHaveLength(1));
    // The draft is given up when the host names a finished run. Its key then holds the text `null`
    // instead of being removed.
    await other.give({ finishedRun: 'T1' });
    expect(localStorage.getItem('orvane:form-draft:A1')).toBe('null');
  });

  it('can be submitted beside a result, whatever its pages and sources', async () => {
    // Two fields take their choices from the present value of `colours`, so red and blue are
    // options without being listed anywhere else.
    const source = { type: 'field', source: 'colours' } as const;
    const fields = [
      field('colours', { type: 'tags', defaultValue: ['red', 'blue'] }),
      field('best', { type: 'radio', required: true, optionSource: source }),
      field('others', { type: 'multiselect', valueMode: 'boolean-map', optionSource: source }),
      field('why', { page: 'two', required: true }),
    ];
    const pages = ['one', 'two'].map((id) => ({ id, title: id }));
    const form = open(fields, layout({ mode: 'split', pages }));
    await form.opened;
    form.page.querySelector<HTMLInputElement>('input[type=radio]')?.click();
    // This field belongs to page two, but nobody pressed Next: beside a result the fields of both
    // pages can be filled at once.
    await form.type('why', 'warm');
    await form.press('Submit');
    await vi.waitFor(() => expect(form.runs).toHaveLength(1));
    // The first radio button is red. With `boolean-map` a field where nothing was chosen still
    // sends each option, as false.
    expect(form.runs[0]?.values).toMatchObject({
      best: 'red',
      others: { red: false, blue: false },
      why: 'warm',
    });
  });

  it('hides, clears and offers choices by what was chosen before', async () => {
    const fields = [
      field('country', { type: 'tags' }),
      field('city', {
        type: 'searchable-select',
        optionSource: { type: 'field', source: 'country' },
      }),
      field('why'),
    ];
    const hides = rule('hide', [when('city', 'empty')], [act('hide', 'why')]);
    const form = open(fields, layout({ rules: [hides] }));
    await form.opened;
    expect(form.page.textContent).toContain('Choose or complete the source field');
    await form.type('country', 'Oslo, Bergen');
    await form.type('city', 'Oslo');
    // The field is empty either way; reading it shows that it is on the page, as `textOf` throws
    // for one that is hidden.
    expect(form.textOf('why')).toBe('');
    // One change sets off a chain: Oslo is no longer offered, so `city` is emptied, which meets
    // the condition of the rule and hides `why`.
    await form.type('country', 'Rome');
    expect(form.textOf('city')).toBe('');
    expect(form.page.querySelector('[data-field-id=why]')).toBeNull();
  });

  it('shows only what the last lookup has found, and forgets what came from another', async () => {
    // Keeps the resolver of each request, so the test can answer them late and in another order
    // than they were asked.
    const answers: ((answer: object) => void)[] = [];
    bridge.answer('apps:form:options', () => new Promise((resolve) => answers.push(resolve)));
    const fields = [
      field('repo'),
      field('branch', {
        type: 'searchable-select',
        options: ['new'],
        optionSource: { type: 'runtime', provider: 'git-branches', source: 'repo' },
      }),
    ];
    const form = open(fields);
    await form.opened;
    expect(form.page.textContent).toContain('Choose the field above first');
    // This choice is the field's own and not from a lookup, so it outlives a change of `repo`. The
    // next one, typed while `repo` was `a`, is dropped when that becomes `ab`.
    await form.type('branch', 'new');
    await form.type('repo', 'a');
    expect(form.textOf('branch')).toBe('new');
    await form.type('branch', 'of-a');
    await form.type('repo', 'ab');
    expect(form.textOf('branch')).toBe('');
    // The later request is answered first. The answer for `a` then comes too late, and its options
    // must not take the place of the error for `ab`.
    answers[1]?.({ options: [], error: 'It needs a password.' });
    answers[0]?.({ options: ['main'] });
    await vi.waitFor(() => expect(form.page.textContent).toContain('It needs a password.'));
    expect(bridge.payloadsOf('apps:form:options')).toEqual([
      { provider: 'git-branches', argument: 'a' },
      { provider: 'git-branches', argument: 'ab' },
    ]);
  });

  it('sends files along, and refuses those that break a rule', async () => {
    const evidence = field('evidence', {
      type: 'file',
      multiple: true,
      required: true,
      validation: [{ id: 'kind', type: 'file-type', value: '.pdf,image/*' }],
    });
    const form = open([evidence]);
    await form.opened;
    const choose = async (...files: File[]) => {
      const picker = form.page.querySelector<HTMLInputElement>('input[type=file]');
      // A script cannot fill a file input through its value, so the property is laid over the
      // element. It is configurable because the second choice defines it again on what may be the
      // same element.
      Object.defineProperty(picker, 'files', { value: files, configurable: true });
      picker?.dispatchEvent(new Event('change'));
      await form.fixture.whenStable();
    };
    // The wrong kind is taken into the list at first; the rule speaks up on submitting, and the
    // file has to be removed by hand.
    await choose(new File(['x'], 'notes.txt', { type: 'text/plain' }));
    await form.press('Submit');
    expect(form.page.textContent).toContain('do not meet the configured restrictions');
    await form.press('Remove notes.txt');
    // The ending is in capitals while the rule says `.pdf`: case does not matter.
    await choose(new File(['hi'], 'scan.PDF', { type: 'application/pdf' }));
    await form.press('Submit');
    await vi.waitFor(() => expect(form.runs).toHaveLength(1));
    expect(form.runs[0]?.values).toEqual({ evidence: ['scan.PDF'] });
    const [attachment] = form.runs[0]?.attachments ?? [];
    // The two bytes of `hi` give the size 2 and the base64 text. The attachment's name begins with
    // `evidence-`, while the value keeps the plain file name.
    expect(attachment).toEqual({
      name: 'evidence-scan.PDF',
      mimeType: 'application/pdf',
      size: 2,
      kind: 'pdf',
      dataBase64: 'aGk=',
    });
  });

  it('asks a server once, and shows no secret in a widget', async () => {
    // Does nothing until a request arrives and puts its resolver here, so the test decides when
    // the server answers.
    let answer = (_result: object): void => undefined;
    bridge.answer('apps:http-request', () => new Promise((resolve) => (answer = resolve)));
    const httpAction = {
      buttonLabel: 'Look up',
      method: 'GET' as const,
      url: 'https://x.test/{{value}}',
      responseBindings: [
        { path: 'name', targetKey: 'name' },
        { path: '$', targetKey: 'all' },
      ],
    };
    const form = open([
      field('id', { type: 'text-with-button', httpAction }),
      field('name'),
      field('all', { type: 'json' }),
      field('pin', { type: 'pin', widgetConfig: { type: 'custom-eval', expression: 'data' } }),
    ]);
    await form.opened;
    await form.type('pin', '9731');
    // The expression returns the value itself, so only the masking keeps the pin off the page.
    // Four digits give eight dots, so their number does not show either.
    expect(form.page.querySelector('output')?.textContent).toBe('••••••••');
    await form.type('id', 'a/b');
    await form.press('Look up');
    // Pressed again while the first request is still open. The list below must have exactly one
    // entry, so the second press sends nothing. The slash in `a/b` is encoded and stays within one
    // part of the path.
    await form.press('Look up');
    expect(bridge.payloadsOf('apps:http-request')).toMatchObject([{ url: 'https://x.test/a%2Fb' }]);
    answer({ status: 200, json: { name: 'Ada' } });
    await vi.waitFor(() =>
      expect(form.page.textContent).toContain('Fetched and filled 2 field(s)'),
    );
    expect(form.textOf('name')).toBe('Ada');
    await form.press('Submit');
    // The path `$` binds the whole response, and the JSON field sends it as an object, not as the
    // text it shows.
    await vi.waitFor(() => expect(form.runs[0]?.values['all']).toEqual({ name: 'Ada' }));
  });

  it('keeps what is open with its API while others go', async () => {
    const form = open([field('apis', { type: 'api', label: 'APIs' })]);
    await form.opened;
    await form.press('Add service');
    await form.press('Add API');
    await form.press('Hide the details');
    form.page.querySelector<HTMLElement>('qx-api-service .add')?.click();
    await form.fixture.whenStable();
    await form.press('Submit');
    await vi.waitFor(() => expect(form.runs).toHaveLength(1));
    const services = form.runs[0]?.values['apis'];
    // The empty object matches whatever the first API holds, so it only counts. The second must
    // carry the name of its service as provider.
    expect(services).toMatchObject([{ name: 'service-1', apis: [{}, { provider: 'service-1' }] }]);
    // Takes the first API, whose details were hidden. The fieldsets counted next belong to the one
    // that stays, which must still be open although it has moved to the first place.
    await form.press('Remove API');
    expect(form.page.querySelectorAll('fieldset')).toHaveLength(4);
    await form.press('Remove service');
    expect(form.page.textContent).toContain('No services yet');
  });
});
