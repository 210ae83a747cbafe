/*
 * Drives the whole workflows page against a fake bridge and checks what the user would see:
 * toasts, dialogs, text and navigation. Each test first sets the bridge answers it needs, then
 * calls open(), which builds the page and hands back helpers bound to it. The answer for the list
 * reads a shared variable, so a test can change what the next load returns. The router is spied
 * on, so a navigation is recorded and no other screen is loaded.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';

import type { WorkflowSummary } from '#shared/records/workflow';

import { layOutLists } from '../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../services/window.fixture';
import { WorkflowStore } from '../../services/workflow-store';
import { windowProviders } from '../../shell/window-providers';
// The page loads them on demand, which takes its time on a busy machine.
import '../../kit/ai-questions/ai-generate-dialog';
import './dialogs/create/workflow-create-dialog';
import WorkflowsComponent from './workflows';

/**
 * Later keys win in the spread, so extra can replace any of the defaults, the id included.
 */
const summary = (id: string, extra: Partial<WorkflowSummary> = {}): WorkflowSummary => ({
  id,
  name: `Workflow ${id}`,
  version: '1.0.0',
  category: 'General',
  enabled: true,
  stepCount: 2,
  requiresAi: false,
  createdAt: '2027-01-01T00:00:00.000Z',
  updatedAt: '2027-01-01T00:00:00.000Z',
  ...extra,
});

describe('qx-workflows', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let workflows: WorkflowSummary[];
  let takeBackHeight: () => void;
  beforeEach(() => {
    localStorage.clear();
    // Gives back the function that undoes it, which afterEach must call so that the change does
    // not reach other tests.
    takeBackHeight = layOutLists();
    bridge = installFakeBridge();
    workflows = ['a', 'b', 'c', 'default-workflow'].map((id) => summary(id));
    // Reads the variable at each call and not once here, so the delete test can reassign workflows
    // and the next load shows the shorter list.
    bridge.answer('workflow:list', () => workflows);
    bridge.answer('workflow:runStats', () => []);
    bridge.answer('provider:list', () => []);
  });
  afterEach(() => {
    takeBackHeight();
    bridge.remove();
  });

  // Answers that the first load depends on must be set before this runs, because the component
  // starts loading in its constructor.
  async function open() {
    TestBed.configureTestingModule({ providers: [...windowProviders] });
    const fixture = TestBed.createComponent(WorkflowsComponent);
    const page: HTMLElement = fixture.nativeElement;
    document.body.append(page);
    // Resolves to true as a successful navigation would, so code that awaits it goes on while the
    // test page stays in place.
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    const settle = async () => {
      // Lets timers and bridge answers that are already under way finish before Angular is asked
      // whether it is stable, since plain promises may not be known to it.
      await new Promise((resolve) => setTimeout(resolve, 20));
      await fixture.whenStable();
    };
    await settle();
    return {
      page,
      navigate,
      settle,
      find: findControl,
      toasts: shownToasts,
      async click(name: string) {
        // Dialogs load when they are first asked for.
        (await vi.waitFor(() => findControl(name))).click();
        await settle();
      },
    };
  }

  // Four workflows are listed, yet 'Select all' leads to 'Delete 3', because the default one is
  // not among those that can be deleted. Of a, b and c only b is refused, so the toast counts 1 of
  // 3. The button then reads 'Delete 1', which shows that b has kept its tick.
  it('deletes what is ticked, and keeps what is still in use ticked', async () => {
    bridge.answer('workflow:delete', (input) => {
      // The input comes untyped from the bridge; Object() lets the id be taken out of it without a
      // cast.
      const { id } = Object(input);
      if (id === 'b') throw new Error('It is used by 1 schedule.');
      workflows = workflows.filter((workflow) => workflow.id !== id);
      return { id };
    });
    const { page, click, toasts } = await open();
    await click('Table');
    await click('Select all');
    await click('Delete 3');
    await click('Delete');
    expect(toasts()).toEqual(['Workflows Not Deleted: 1 of 3 workflows could not be deleted.']);
    expect(page.textContent).toMatch(/Workflow b.*Workflow default-workflow/s);
    expect(page.textContent).not.toMatch(/Workflow [ac]/);

    await click('Delete 1');
    expect(document.querySelector('cdk-dialog-container')?.textContent).toContain(
      '1 workflow will be permanently deleted.',
    );
  });

  // Tries three files in turn. Broken JSON and arrays nested 5,000 deep are refused with a toast,
  // and navigation must still be untouched after both. '[1]' is no workflow but is valid JSON, so
  // it goes to the editor, which is the one to judge its content.
  it('hands any JSON to the editor, and stays when a file is none', async () => {
    const { find, settle, navigate, toasts } = await open();
    const choose = async (text: string) => {
      const chooser = find('Import');
      const files = [new File([text], 'workflow.json')];
      // A script cannot assign a made-up list to the files of an input, so the property is defined
      // over it. It must be configurable, because choose() runs three times on the same input and
      // a second definition would otherwise throw.
      Object.defineProperty(chooser, 'files', { configurable: true, value: files });
      chooser.dispatchEvent(new Event('change'));
      await settle();
    };
    await choose('{nope');
    expect(toasts()).toEqual([
      expect.stringMatching(/^Import Failed: That file is not valid workflow JSON: ./),
    ]);
    await choose('['.repeat(5000) + ']'.repeat(5000));
    expect(toasts().at(-1)).toContain('more than 200 levels');
    expect(navigate).not.toHaveBeenCalled();
    await choose('[1]');
    expect(navigate).toHaveBeenCalledWith(['/workflows/new']);
    // The content travels through the store and not through the route, so the draft has to be
    // there when the editor opens.
    expect(TestBed.inject(WorkflowStore).takeDraft()).toEqual([1]);
  });

  it('creates a draft from the basics, once they are right', async () => {
    bridge.answer('workflow:create', (input) => Object(input).workflow);
    const { find, click, navigate } = await open();
    // Setting value from a script fires no event, so the input event is sent by hand for the form
    // to notice the text. A selector that finds nothing is passed over here and shows up in the
    // expectations that follow.
    const type = (selector: string, text: string) => {
      const field = document.querySelector<HTMLInputElement>(selector);
      if (field) field.value = text;
      field?.dispatchEvent(new Event('input'));
    };
    const errors = () =>
      [...document.querySelectorAll('.qx-field-error')].map(({ textContent }) =>
        textContent.trim(),
      );
    // A double click opens one dialog.
    find('New').click();
    await click('New');
    await vi.waitFor(() => find('Create & design steps'));
    expect(document.querySelectorAll('cdk-dialog-container')).toHaveLength(1);
    // 'v1' is not a semantic version and the timeout is blank. With the untouched name that makes
    // three errors, expected in the order of the fields.
    type('#workflow-version', 'v1');
    type('#workflow-timeout', '');
    await click('Create & design steps');
    expect(errors()).toEqual([
      'A name is required.',
      'Use a semantic version such as 1.0.0.',
      'Choose a timeout from 1 to 1,440 minutes.',
    ]);
    // The spaces around name and version must be gone in what is sent, and 1440 is the highest
    // timeout still allowed.
    type('#workflow-name', ' Report ');
    type('#workflow-version', ' 10.20.30 ');
    type('#workflow-timeout', '1440');
    await click('Create & design steps');
    // Takes the first payload that was sent. That it already holds the corrected values shows that
    // the refused try sent nothing.
    const [sent] = bridge.payloadsOf('workflow:create').map((input) => Object(input).workflow);
    expect(sent).toMatchObject({
      id: expect.stringMatching(/^wf-[\da-f]{8}$/),
      name: 'Report',
      workflowVersion: '10.20.30',
      enabled: false,
      timeoutMinutes: 1440,
      notifications: { onStart: false, onSuccess: true, onFailure: true, channels: ['desktop'] },
      steps: [{ name: 'Analyse Requirement', type: 'AI_PROMPT_ANALYSIS' }],
    });
    // The id is made up anew for each draft, so the expected address is built from the one that
    // was sent.
    const target = ['/workflows', sent.id, 'edit'];
    expect(navigate).toHaveBeenCalledWith(target, { queryParams: { tab: 'steps' } });
  });

  // Generating succeeds but storing throws. The result must not be lost: it is left as a draft in
  // the store, the editor opens on '/workflows/new', and the toast passes on the reason.
  it('opens a generated workflow that cannot be stored in the editor', async () => {
    // Must be set before the dialog opens. The clear() in beforeEach keeps it from reaching other
    // tests.
    localStorage['qx.gen.skipClarify'] = '1';
    // Replaces the empty provider list from beforeEach with one provider whose model is classed as
    // general, so that there is something to generate with.
    bridge.answer('provider:list', () => [
      { id: 'P', providerName: 'OLLAMA', models: ['m'], modelClassifications: { m: ['general'] } },
    ]);
    const generated = { id: 'new' };
    bridge.answer('workflow:generate', () => generated);
    bridge.answer('workflow:create', () => {
      throw new Error('Workflow references missing template(s): invoice.');
    });
    const { click, navigate, toasts } = await open();
    await click('Generate');
    await click('Call an API; if status is 200 notify Slack, otherwise email the team');
    await click('Generate workflow');
    await vi.waitFor(() => expect(navigate).toHaveBeenCalledWith(['/workflows/new']));
    expect(TestBed.inject(WorkflowStore).takeDraft()).toEqual(generated);
    expect(toasts()).toEqual([expect.stringContaining('missing template(s): invoice.')]);
  });

  it('keeps the list when a refresh fails, and says so until one succeeds', async () => {
    const { page, click } = await open();
    // Set after open(), so the first load has succeeded and there is a list to keep when the
    // refresh throws.
    bridge.answer('workflow:list', () => {
      throw new Error('The database is locked.');
    });
    await click('Refresh workflows');
    // Wants both the old rows and the message on the page; the s flag lets the dot run across line
    // breaks between them.
    expect(page.textContent).toMatch(/Workflow a.*The database is locked\./s);
    bridge.answer('workflow:list', () => workflows);
    await click('Refresh workflows');
    expect(page.textContent).not.toContain('locked');
  });
});
