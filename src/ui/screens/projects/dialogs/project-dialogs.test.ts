/*
 * Drives the project dialogs through ProjectDialogs much as a user would: it opens one, types and
 * clicks in the page, then compares what its promise resolves with. A fake bridge plays the
 * backend, and the handlers given to answer decide what commands such as provider:list return or
 * throw. The shared helpers find the open dialog in the document and wait after an action, so that
 * the checks see the updated page. Nested groups add their own answers and data to the common
 * setup.
 */
import { Dialog } from '@angular/cdk/dialog';
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import type { IntakeFinding } from '#shared/projects/readiness';
import type { Project } from '#shared/records/project';

import { ProjectStore } from '../../../services/project-store';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { agentRecord } from '../../agents/agents.fixture';
// Loaded before the tests begin: the first time takes long.
import './build/project-build-dialog';
import './details/project-details-dialog';
import './readiness/project-readiness-dialog';
import './remove/project-delete-dialog';
import { type ProjectBuildDialogData, ProjectDialogs } from './project-dialogs';

/**
 * Cast because only the fields set here exist; any other one reads as undefined. Both agent fields
 * are null, so cases about a saved agent spread this object and override them.
 */
const project = {
  id: 'p',
  name: 'Shop',
  description: 'Sells books.',
  workspaceRoot: '/code/shop',
  aiRules: ['Be brief.'],
  agentProviderId: null,
  agentModel: null,
  memory: 'Rules.',
} as unknown as Project;

describe('project dialogs', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let dialogs: ProjectDialogs;
  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('provider:list', () => []);
    bridge.answer('project:observabilityModelHistory', () => []);
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
    dialogs = TestBed.inject(ProjectDialogs);
  });
  afterEach(() => {
    // Some cases never close their dialog. Left open, it could be found by shown() in the next
    // case.
    TestBed.inject(Dialog).closeAll();
    bridge.remove();
  });

  // Looks the dialog up anew on each call. The "!" only quiets the type: the value is null until a
  // dialog is there, and opened waits on exactly that.
  const shown = () => document.querySelector<HTMLElement>('.qx-dialog')!;
  async function settle() {
    // The timer lets pending promises and short delays run before stability is asked for. 20 ms
    // guarantees nothing, so slower effects are awaited with vi.waitFor.
    await new Promise((resolve) => setTimeout(resolve, 20));
    await TestBed.inject(ApplicationRef).whenStable();
  }
  /** Answers what the dialog will close with. */
  async function opened<Result>(result: Promise<Result>) {
    await vi.waitFor(() => expect(shown()).toBeTruthy());
    await settle();
    // Wrapped in an object because an async function that returned the promise itself would adopt
    // it. Awaiting opened would then hang until the dialog closes, before the test could click
    // anything.
    return { result };
  }
  async function click(name: string) {
    findControl(name).click();
    await settle();
  }
  async function type(selector: string, text: string) {
    const field = shown().querySelector<HTMLInputElement>(selector)!;
    // Setting the value from code fires no event, so the input event is sent by hand. Textareas
    // work the same way, despite the type argument.
    field.value = text;
    field.dispatchEvent(new Event('input', { bubbles: true }));
    await settle();
  }
  const isReady = (name: string) => {
    // A button can be blocked by the native property or by aria-disabled alone; either counts as
    // not ready.
    const button = findControl(name) as HTMLButtonElement;
    return !button.disabled && button.ariaDisabled !== 'true';
  };

  describe('details', () => {
    // Keys are full paths below the default root /home. A path that isn't listed is answered
    // without an exists flag, with just the path and a null project name.
    const folders: Record<string, object> = {
      '/home/shop': { exists: false },
      '/home/old': { exists: true, isDirectory: true, empty: false, projectName: null },
    };
    beforeEach(() => {
      bridge.answer('project:defaultRoot', () => ({ path: '/home' }));
      bridge.answer('project:inspectFolder', (input) => {
        const { path } = Object(input);
        return { path, projectName: null, ...folders[path] };
      });
    });

    it('makes a project in a folder that is called after it', async () => {
      const { result } = await opened(dialogs.details(null));
      expect(isReady('Create and open')).toBe(false);
      // The blanks and the capital matter: " Shop " must give the name "Shop" and, below /home,
      // the folder /home/shop, which the table reports as not there yet.
      await type('#project-name', ' Shop ');
      await vi.waitFor(() => expect(isReady('Create and open')).toBe(true));
      await type('#project-rule', 'Test all.');
      await click('Create and open');
      expect(await result).toEqual({
        name: 'Shop',
        description: '',
        workspaceRoot: '/home/shop',
        aiRules: ['Test all.'],
        agentProviderId: null,
        agentModel: null,
        adoptExisting: false,
      });
    });

    it('takes a folder with files only when the user says so, and for that folder alone', async () => {
      bridge.answer('project:selectFolder', () => ({ filePaths: ['/home/old'] }));
      const { result } = await opened(dialogs.details(null));
      await click('Browse');
      const box = () => shown().querySelector<HTMLInputElement>('.adopt input')!;
      await vi.waitFor(() => expect(box()).toBeTruthy());
      // The folder has files and the box is not ticked, so this click must leave the dialog open
      // and show the demand for consent.
      await click('Create and open');
      expect(shown().textContent).toContain('Say that the existing folder may be used');
      box().click();
      await settle();
      expect(isReady('Create and open')).toBe(true);

      // Moves to /home/shop, which needs no consent, and back to /home/old. The button must be
      // blocked again there, as the earlier tick doesn't carry over.
      await type('#project-folder', 'shop');
      await vi.waitFor(() => expect(isReady('Create and open')).toBe(true));
      await type('#project-folder', 'old');
      await vi.waitFor(() => expect(box()).toBeTruthy());
      expect(isReady('Create and open')).toBe(false);
      box().click();
      await settle();
      await click('Create and open');
      expect(await result).toMatchObject({
        name: 'old',
        workspaceRoot: '/home/old',
        adoptExisting: true,
      });
    });

    it('saves the memory that is being edited, with what a build has added meanwhile', async () => {
      bridge.answer('project:list', () => [project]);
      // The dialog opens with the memory "Rules.", while project:get already returns it with a
      // Cart section appended. Saving must replace the first part with "My rules." and keep the
      // section.
      bridge.answer('project:get', () => ({ ...project, memory: 'Rules.\n\n## Cart\nBuilt.' }));
      // The first save fails, so the dialog has to stay open with the edit intact for the second
      // try.
      bridge.answer('project:update', () => {
        throw new Error('Stop the project build before changing project configuration.');
      });
      await TestBed.inject(ProjectStore).loadAll();
      const { result } = await opened(dialogs.details(project));
      await click('Verification and build memory');
      await click('Edit memory');
      await type('[aria-label="Project memory"]', 'My rules.');
      await click('Save changes');
      expect(shownToasts().at(-1)).toMatch(/^Failed to Save Memory: Stop the project build/);

      bridge.answer('project:update', (input) => ({ ...project, ...Object(input).patch }));
      await click('Save changes');
      expect(bridge.payloadsOf('project:update').at(-1)).toEqual({
        id: 'p',
        patch: { memory: 'My rules.\n\n## Cart\nBuilt.' },
      });
      expect(await result).toMatchObject({ name: 'Shop', workspaceRoot: '/code/shop' });
    });
  });

  it('says that the agent of a project is gone, and forgets it when told so', async () => {
    const able = { models: ['m'], modelClassifications: { m: ['coding'] as const } };
    // The list holds an agent that can code, but its id "a" is not the saved "gone". The warning
    // is thus about the saved choice, not about an empty list.
    bridge.answer('provider:list', () => [agentRecord({ id: 'a', ...able })]);
    const given = { ...project, agentProviderId: 'gone', agentModel: 'm' };
    const { result } = await opened(dialogs.details(given));
    expect(shown().textContent).toContain("The agent saved with this project can't build now.");
    await click('Use Auto');
    expect(shown().textContent).not.toContain("can't build now");
    await click('Save changes');
    expect(await result).toMatchObject({ agentProviderId: null, agentModel: null });
  });

  describe('build', () => {
    const data: ProjectBuildDialogData = {
      project,
      mode: 'run',
      failingChecks: [],
      specCount: 3,
      pendingCount: 3,
      failedCount: 0,
      completedCount: 0,
      staleCount: 0,
      resumableCount: 0,
      divergedCount: 0,
      divergedSpecs: [],
    };
    const profile = (status: string) => ({
      capabilities: [{ capability: 'coding', status }],
      checks: [{ id: 'file_edit', passed: true }],
    });
    // By default both models can code and the first is the current one: coder('a') has a-1 and
    // a-2. Cases leave out capabilityProfile for an agent that was never measured.
    const coder = (id: string, more: object = {}) =>
      agentRecord({
        id,
        model: `${id}-1`,
        models: [`${id}-1`, `${id}-2`],
        modelClassifications: { [`${id}-1`]: ['coding'], [`${id}-2`]: ['coding'] },
        ...more,
      });

    it('sends the agent that "Auto" shows, with the word for one that was never measured', async () => {
      bridge.answer('provider:list', () => [
        coder('a', { active: true }),
        coder('b', { capabilityProfile: profile('verified') }),
      ]);
      const { result } = await opened(dialogs.build(data));
      // Agent "a" is the active one, yet "b" is chosen because its coding capability is verified.
      expect(shown().textContent).toContain('currently OpenAI · b-1');
      await click('Run project');
      // toEqual ignores undefined keys but would fail on allowUnverifiedAgent: true, so this also
      // proves that a verified agent is sent without that flag.
      expect(await result).toEqual({
        checkpointResolution: 'continue',
        providerId: 'b',
        model: 'b-1',
      });

      bridge.answer('provider:list', () => [coder('a')]);
      const unmeasured = await opened(dialogs.build(data));
      await vi.waitFor(() => expect(shown().textContent).toContain('have not been run'));
      await click('Run project');
      expect(await unmeasured.result).toMatchObject({ model: 'a-1', allowUnverifiedAgent: true });
    });

    it('needs a word for an agent that failed its checks, and for files that have changed', async () => {
      bridge.answer('provider:list', () => [coder('a', { capabilityProfile: profile('failed') })]);
      // The saved model "gone" is not among a-1 and a-2, so the choice must fall back to a-1 of
      // the same agent.
      const { result } = await opened(
        dialogs.build({
          ...data,
          project: { ...project, agentProviderId: 'a', agentModel: 'gone' },
          mode: 'resume',
          divergedCount: 1,
          divergedSpecs: [{ title: 'Cart', reason: 'src/cart.js has changed.' }],
        }),
      );
      const start = 'Continue from current workspace';
      expect(isReady(start)).toBe(false);
      await click('Build with it anyway');
      // Accepting the agent is one of two consents. With one diverged spec, the start stays
      // blocked until the box for the changed files is ticked too.
      expect(isReady(start)).toBe(false);
      shown().querySelector<HTMLElement>('.decision input')!.click();
      await settle();
      await click(start);
      expect(await result).toEqual({
        checkpointResolution: 'restart_from_current',
        providerId: 'a',
        model: 'a-1',
        allowUnverifiedAgent: true,
      });
    });

    it('has an agent checked', async () => {
      const agents = [coder('a')];
      // The classify handler swaps the entry and returns nothing, so the new status has to come
      // from listing again. The copy keeps a list that was already handed out from changing with
      // the swap.
      bridge.answer('provider:list', () => [...agents]);
      bridge.answer('provider:classify', () => {
        agents[0] = coder('a', { capabilityProfile: profile('verified') });
      });
      await opened(dialogs.build(data));
      await click('Check this agent now');
      await vi.waitFor(() => expect(shown().textContent).toContain('Passed for Coding'));
      expect(bridge.payloadsOf('provider:classify')).toEqual([{ id: 'a', model: 'a-1' }]);
      expect(shown().textContent).not.toContain('build checks have not been run');
    });

    it('starts nothing when the agent of the project is gone', async () => {
      bridge.answer('provider:list', () => [coder('a')]);
      await opened(dialogs.build({ ...data, project: { ...project, agentProviderId: 'gone' } }));
      // Agent "a" could build, but it must not silently replace the saved one. The user has to
      // choose Auto first.
      expect(shown().textContent).toContain('Not selected');
      expect(isReady('Run project')).toBe(false);
      await click('Use Auto');
      expect(isReady('Run project')).toBe(true);
    });
  });

  describe('readiness', () => {
    // The default category has an automatic repair, so a case about waivers overrides it. The
    // fingerprint equals the id, which makes the expected payloads easy to predict.
    const finding = (id: string, more: Partial<IntakeFinding> = {}) => ({
      id,
      fingerprint: id,
      category: 'acceptance_criteria',
      severity: 'blocker',
      title: `Finding ${id}`,
      specIds: [`spec-${id}`],
      sources: [],
      waiver: null,
      ...more,
    });
    const contract = (...findings: object[]) => ({
      ready: findings.length === 0,
      fingerprint: '',
      blockerCount: findings.length,
      findings,
      glossary: [],
    });
    const open = () => opened(dialogs.readiness({ projectId: 'p', projectName: 'Shop' }));

    it('repairs one finding after the other, and then lets the user build', async () => {
      let findings = [finding('1'), finding('2')];
      bridge.answer('project:intakeCompile', () => contract(...findings));
      // Drops the named finding and answers with the rest: two findings become one, then none, and
      // only then is the contract ready.
      bridge.answer('project:intakeAutoFix', (input) => {
        findings = findings.filter(({ id }) => id !== Object(input).findingId);
        return contract(...findings);
      });
      const { result } = await open();
      expect(isReady('Continue to build')).toBe(false);
      await click('Repair 2 findings');
      expect(shownToasts()).toContain(
        'Readiness repaired: 2 generated specification issues fixed.',
      );
      await click('Continue to build');
      expect(await result).toEqual({ kind: 'build' });
    });

    it('waives a finding with a reason, and keeps the reason when that fails', async () => {
      bridge.answer('project:intakeCompile', () =>
        contract(finding('1', { category: 'ambiguous_requirement' })),
      );
      bridge.answer('project:intakeWaive', () => {
        throw new Error('This finding changed.');
      });
      const { result } = await open();
      // Without the outer blanks this has 9 characters, one fewer than SHORTEST_REASON asks for;
      // "It is a trial." has 14.
      await type('textarea', ' too short ');
      expect(isReady('Accept risk and continue')).toBe(false);
      await type('textarea', ' It is a trial. ');
      await click('Accept risk and continue');
      expect(bridge.payloadsOf('project:intakeWaive')).toEqual([
        {
          projectId: 'p',
          findingId: '1',
          findingFingerprint: '1',
          reason: 'It is a trial.',
        },
      ]);
      expect(shownToasts().at(-1)).toContain('This finding changed.');
      // The field keeps the text as typed, outer blanks included, although the trimmed reason was
      // sent.
      expect(shown().querySelector('textarea')!.value).toBe(' It is a trial. ');
      await click('Open spec');
      expect(await result).toEqual({ kind: 'openSpec', specId: 'spec-1' });
    });
  });

  it('asks whether folders go with their projects', async () => {
    const { result } = await opened(dialogs.remove({ names: ['A', 'B'] }));
    // The s flag lets the dot match line breaks between the heading and the text about folders.
    expect(shown().textContent).toMatch(/Delete 2 projects\?.*folders are kept/s);
    shown().querySelector<HTMLElement>('input')!.click();
    await click('Delete');
    expect(await result).toEqual({ trashFolder: true });
  });
});
