/*
 * Tests the skills page as a whole, with a fake bridge answering in place of the backend. A test
 * opens the page, acts through its controls or through OpenSkill, and then checks the requests
 * sent, the text shown and the toasts. `skills` and `guide` stand for what is on disk: a test
 * changes them to play an edit made elsewhere. Most of the tests are about unsaved text, which
 * must not be lost without a question.
 */
import { TestBed } from '@angular/core/testing';

import type { SkillDetail } from '#shared/skills/skill-summary';

import { prepareEditors } from '../../kit/code-editor/code-editor.fixture';
import { layOutLists } from '../../kit/list/list-view.fixture';
import { UnsavedEdits } from '../../services/unsaved-edits';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../services/window.fixture';
import { windowProviders } from '../../shell/window-providers';
// The page loads it on demand, which takes its time on a busy machine.
import './create/skill-create-dialog';
import { OpenSkill } from './open/open-skill';
import SkillsComponent from './skills';

/**
 * Fields in `more` go in last and win. The id is built from the source and the name, so another
 * source gives another id: "pdf" from "claude-user" is "claude-user:pdf".
 */
const skill = (name: string, more: Partial<SkillDetail> = {}) =>
  ({
    id: `${more.source ?? 'global'}:${name}`,
    name,
    description: `Does ${name}`,
    source: 'global',
    dir: `/skills/${name}`,
    enabled: true,
    shadowed: false,
    userInvocable: true,
    modelInvocable: true,
    argumentHint: null,
    model: null,
    issues: [],
    files: ['guide.md'],
    content: `Text of ${name}`,
    ...more,
  }) as unknown as SkillDetail;

describe('qx-skills', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let skills: SkillDetail[];
  let guide: string;
  let takeBackHeight: () => void;
  beforeAll(prepareEditors);
  beforeEach(() => {
    takeBackHeight = layOutLists();
    bridge = installFakeBridge();
    skills = [skill('review'), skill('release'), skill('pdf', { source: 'claude-user' })];
    guide = 'The guide';
    // The answers read the variables when they are asked, so a test that assigns new skills
    // changes the next reply without registering anything again.
    bridge.answer('skills:list', () => skills);
    bridge.answer('skills:settings', () => ({ includeClaude: false, globalDir: '/skills' }));
    bridge.answer('skills:detail', (payload) => skills.find(({ id }) => id === Object(payload).id));
    bridge.answer('skills:readFile', () => ({ content: guide }));
    bridge.answer('project:list', () => [{ id: 'p', name: 'Shop' }]);
    bridge.answer('provider:list', () => []);
  });
  afterEach(() => {
    // Takes back the faked layout and the bridge, so that the next test installs its own.
    takeBackHeight();
    bridge.remove();
  });

  async function openPage() {
    TestBed.configureTestingModule({ providers: [...windowProviders] });
    const fixture = TestBed.createComponent(SkillsComponent);
    const page: HTMLElement = fixture.nativeElement;
    // Attached to the document, because controls are also looked up there and dialogs open outside
    // the component.
    document.body.append(page);
    // The timer lets pending replies and short delays pass before waiting for Angular to come to
    // rest.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve, 20));
      await fixture.whenStable();
    };
    await settle();
    // Taken from the injector of the component, so this is the very instance that the page works
    // with.
    const open = fixture.debugElement.injector.get(OpenSkill);
    return {
      page,
      open,
      settle,
      detail: () => page.querySelector('qx-skill-detail')?.textContent ?? '',
      async choose(name: string) {
        // Looks for the slash and the name within the row. If no row matches, nothing is clicked,
        // and the checks that follow have to notice.
        const rows = [...page.querySelectorAll<HTMLElement>('[role=row]')];
        rows.find(({ textContent }) => textContent.includes(`/${name}`))?.click();
        await settle();
      },
      async click(name: string) {
        // Tries again until the control is there, as dialogs and menus may come up late.
        (await vi.waitFor(() => findControl(name))).click();
        await settle();
      },
      async change() {
        // Only announces a change. What has changed must be put into `skills` before.
        bridge.tell('event:skills-changed', { at: 0 });
        await settle();
      },
    };
  }

  it('saves the text of the file that is open, and follows a new name', async () => {
    const { open, choose, click, detail, settle } = await openPage();
    await choose('review');
    // Sets the signal directly instead of typing into the editor, which is enough to make the text
    // dirty.
    open.text.set('name: audit');
    await settle();
    // Same folder but another name, and so another id, as when the name in the front matter is
    // edited.
    const audit = skill('audit', { dir: '/skills/review', content: 'name: audit' });
    bridge.answer('skills:save', () => audit);
    await click('Save');
    // The request still carries the old id, because the skill gets its new one only with the
    // reply.
    expect(bridge.payloadsOf('skills:save')).toEqual([
      { id: 'global:review', content: 'name: audit' },
    ]);
    expect(detail()).toContain('type /audit to run it now');
    expect(open.dirty()).toBe(false);
    expect(shownToasts()).toEqual(['Skill saved: ']);

    // Needed before the next click: the page now asks for "global:audit", which the old list does
    // not hold.
    skills = [audit];
    await click('guide.md');
    open.text.set('More');
    await settle();
    // The write succeeds, but the skill it returns has an error, so the toast warns and the hint
    // about running it disappears.
    const issues = [{ severity: 'error', message: 'No description.' }] as const;
    bridge.answer('skills:writeFile', () => ({ ...audit, issues }));
    await click('Save');
    expect(bridge.payloadsOf('skills:writeFile')).toEqual([
      { id: 'global:audit', file: 'guide.md', content: 'More' },
    ]);
    expect(shownToasts().at(-1)).toBe('Saved, but the skill cannot be used yet: No description.');
    expect(detail()).not.toContain('run it now');
  });

  it('asks before unsaved text goes, whatever would replace it', async () => {
    const { page, open, choose, click, settle } = await openPage();
    await choose('review');
    open.text.set('Mine');
    await settle();
    const ways = [
      () => choose('release'),
      () => click('guide.md'),
      () => click('SKILL.md'),
      async () => void open.addFile('new.md'),
      async () => void TestBed.inject(UnsavedEdits).mayGoTo('/home'),
      async () => {
        await click('Project');
        const options = [...document.querySelectorAll<HTMLElement>('[role=option]')];
        options.find(({ textContent }) => textContent.includes('Shop'))?.click();
        await settle();
      },
    ];
    // After each refusal the same skill, file and text must still be there, which also readies the
    // page for the next way.
    for (const way of ways) {
      await way();
      await click('Cancel');
      expect([open.skill()?.name, open.file(), open.text()]).toEqual([
        'review',
        'SKILL.md',
        'Mine',
      ]);
    }
    // The choice of the project was refused as well, so the page still shows the global scope.
    expect(page.textContent).toContain('Global skills only');
    expect(bridge.payloadsOf('skills:writeFile')).toEqual([]);
    // The counterpart: once the user agrees, the edits go and the other skill is opened.
    await choose('release');
    await click('Discard');
    expect(open.text()).toBe('Text of release');
  });

  it('follows changes made elsewhere, and keeps what was not saved', async () => {
    const { open, choose, change, click, detail, settle } = await openPage();
    await choose('review');
    // Nothing is unsaved yet, so the new text may be taken over without a question.
    skills = [skill('review', { content: 'Changed' })];
    await change();
    expect(open.text()).toBe('Changed');

    open.text.set('Mine');
    // Now the disk and the editor both differ from what was last read. The edit stays, and saving
    // finds "Changed again" where "Changed" was stored, so it asks before replacing.
    skills = [skill('review', { content: 'Changed again' })];
    await change();
    expect(open.text()).toBe('Mine');
    await click('Save');
    await click('Cancel');
    // Cancel in that question means that nothing is written.
    expect(bridge.payloadsOf('skills:save')).toEqual([]);

    // With unsaved edits a deleted skill stays open and is marked as gone.
    skills = [];
    await change();
    expect(open.text()).toBe('Mine');
    expect(detail()).toContain('This skill was deleted elsewhere.');
    // Puts another skill into the list, so that there is a row to go to.
    skills = [skill('release')];
    await change();

    await choose('release');
    await click('Discard');
    // This time the open skill has no edits, so its deletion simply closes it.
    skills = [];
    await change();
    await settle();
    expect(open.skill()).toBeNull();
  });

  it('never empties a file that is there when one is added', async () => {
    const { open, choose, settle } = await openPage();
    await choose('review');
    // The leading slash is dropped, and "guide.md" is already a file of the skill. It is therefore
    // opened with its text instead of being written anew.
    await open.addFile('/guide.md');
    expect([open.file(), open.text()]).toEqual(['guide.md', guide]);
    await open.addFile('SKILL.md');
    // A name of nothing but spaces is ignored, so the file opened before stays.
    await open.addFile('  ');
    expect(bridge.payloadsOf('skills:writeFile')).toEqual([]);

    bridge.answer('skills:writeFile', () => skill('review', { files: ['a.md', 'guide.md'] }));
    await open.addFile('/a.md');
    await settle();
    // For a new file the content is empty and `isNew` goes along with the request.
    expect(bridge.payloadsOf('skills:writeFile')).toEqual([
      { id: 'global:review', file: 'a.md', content: '', isNew: true },
    ]);
    expect([open.file(), open.text()]).toEqual(['a.md', '']);
  });

  it('only reads the skills of another program, and copies them', async () => {
    const { choose, click, detail, page } = await openPage();
    await choose('pdf');
    expect(detail()).toContain("Read from Claude's folder.");
    // Neither adding a file nor the save button is offered for a skill that is only read.
    for (const label of ['Add file', 'Saved']) expect(detail()).not.toContain(label);
    expect(page.querySelector('[aria-label="Delete guide.md"]')).toBeNull();
    // Nothing is imported and one reason is given, so the toast has to repeat that reason rather
    // than its own fallback.
    bridge.answer('skills:copyTo', () => ({
      imported: [],
      skipped: [{ name: 'pdf', reason: 'a skill with this name already exists' }],
    }));
    await click('Skill actions');
    expect(document.querySelector('[role=menu]')?.textContent).not.toContain('Delete');
    await click('Copy to Orvane (all projects)');
    expect(bridge.payloadsOf('skills:copyTo')).toEqual([
      { id: 'claude-user:pdf', scope: 'global' },
    ]);
    expect(shownToasts()).toEqual(['Not copied: a skill with this name already exists']);
  });

  it('tells what an import brought', async () => {
    const { click } = await openPage();
    const taken = { name: 'b', reason: 'a skill with this name already exists' };
    // One result for each of the four imports, taken from the front. The canceled one tells
    // nothing, which leaves three toasts.
    const results = [
      { imported: ['a'], skipped: [] },
      { imported: ['a', 'c'], skipped: [taken] },
      { imported: [], skipped: [taken] },
      { imported: [], skipped: [], canceled: true },
    ];
    bridge.answer('skills:import', () => results.shift());
    // Each click uses up one result, so the loop ends after the fourth.
    while (results.length > 0) await click('Import .zip');
    expect(shownToasts()).toEqual([
      'Imported 1 skill: a',
      'Imported 2 skills: Skipped: b (a skill with this name already exists)',
      'Nothing imported: b (a skill with this name already exists)',
    ]);
  });

  it('puts a switch back when nothing came of it', async () => {
    const { click, page } = await openPage();
    // The click has already flipped the switch when this fails. The page must set it back to on,
    // and the label still says "Disable" because the skill did not change.
    bridge.answer('skills:setEnabled', () => {
      throw new Error('The disk is full.');
    });
    await click('Disable review');
    expect(page.querySelector<HTMLInputElement>('[aria-label="Disable review"]')?.checked).toBe(
      true,
    );
    expect(shownToasts()).toEqual(['Skill not changed: The disk is full.']);
  });

  it('keeps what was written for a new skill until the skill is there', async () => {
    const { choose, click, settle, detail } = await openPage();
    await choose('review');
    await click('New skill');
    await vi.waitFor(() => findControl('Create skill'));
    const dialog = document.querySelector('qx-skill-create-dialog')!;
    const enter = async (id: string, text: string) => {
      const field = dialog.querySelector<HTMLInputElement>(`#skill-${id}`)!;
      field.value = text;
      // Setting the value from code fires no event, so the form would not hear of it.
      field.dispatchEvent(new Event('input'));
      await settle();
    };
    // The spaces around it are there to show that they are trimmed: the request at the end holds
    // "Audits.".
    await enter('description', ' Audits. ');
    await enter('name', 'Code Audit');
    expect(dialog.textContent).toContain('e.g. code-audit');
    await click('Create skill');
    // The name is turned down within the dialog, before any request is made.
    expect(bridge.payloadsOf('skills:create')).toEqual([]);

    await enter('name', 'code-audit');
    // A refusal by the backend shows in the dialog, which stays open with what was typed, so the
    // next attempt needs no new input.
    bridge.answer('skills:create', () => {
      throw new Error('A skill named "code-audit" already exists here.');
    });
    await click('Create skill');
    expect(dialog.textContent).toContain('already exists here.');

    const created = skill('code-audit');
    bridge.answer('skills:create', () => {
      skills = [created, ...skills];
      // Told before the reply is given, so the page reloads its list while the creation is still
      // under way. The new skill must end up open all the same, although "review" was open until
      // then.
      bridge.tell('event:skills-changed', { at: 0 });
      return created;
    });
    await click('Create skill');
    expect(bridge.payloadsOf('skills:create').at(-1)).toEqual({
      scope: 'global',
      name: 'code-audit',
      description: 'Audits.',
    });
    expect(document.querySelector('qx-skill-create-dialog')).toBeNull();
    expect(detail()).toContain('/code-audit');
  });
});
