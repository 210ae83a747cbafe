/*
 * Exercises the projects page, the service behind its build, edit and delete actions, and the
 * component that opens a project from its address. All of them talk to a fake bridge whose answers
 * are set up before each test, and the dialogs are replaced by mocks that stand for the user's
 * decisions. The tests then look at three things: what the page or service returns, which payloads
 * reached the bridge, and which toasts appeared. The page is opened only by the tests that need
 * it; the others call the injected service directly.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';

import type { ProjectOverview } from '#shared/projects/project-state';
import type { Project, ProjectSpec } from '#shared/records/project';

import { layOutLists } from '../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../services/window.fixture';
import { windowProviders } from '../../shell/window-providers';
import { ProjectActionsService } from './actions/project-actions';
import { type ProjectBuildDialogData, ProjectDialogs } from './dialogs/project-dialogs';
import ProjectOpenComponent from './open/project-open';
import ProjectsComponent from './projects';

/**
 * Takes the day of updatedAt from the letter of the id: 'a' has code 97, and 97 - 96 gives
 * 2027-01-01, while 'c' gives 2027-01-03. Only single letters from a to i make a valid date, so
 * pass updatedAt in more for any other id.
 */
const project = (id: string, more: Partial<Project> = {}) =>
  ({
    id,
    name: `Project ${id}`,
    description: `About ${id}`,
    status: 'draft',
    workspaceRoot: `/code/${id}`,
    parentProjectId: null,
    updatedAt: `2027-01-0${id.charCodeAt(0) - 96}T00:00:00.000Z`,
    ...more,
  }) as Project;

/**
 * The title and file name follow from the id, so spec('2') is "Spec 2" in specs/2.md. Expectations
 * further down rely on both.
 */
const spec = (id: string, more: Partial<ProjectSpec> = {}) =>
  ({ id, title: `Spec ${id}`, fileName: `specs/${id}.md`, status: 'done', ...more }) as ProjectSpec;

/**
 * Describes a project with two finished specs and nothing built. An override replaces only its own
 * field: the counts are not worked out again from specs, so a test that changes one of them has to
 * keep the others consistent where that matters.
 */
const state = (more: Partial<ProjectOverview> = {}): ProjectOverview => ({
  status: 'ready',
  label: '2 specs ready',
  detail: 'Nothing is built yet.',
  reason: null,
  action: 'start',
  actionLabel: 'Start build',
  total: 2,
  built: 0,
  failed: 0,
  changed: 0,
  pending: 2,
  currentSpec: null,
  verification: null,
  specs: [spec('1'), spec('2')],
  folderMissing: false,
  ...more,
});

/**
 * The answer to a preparation that found nothing to do: the project may be built, and no spec was
 * drafted or repaired. Tests spread it and change one part.
 */
const READY = { contract: { ready: true }, drafted: [], repaired: [] };

describe('projects', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let projects: Project[];
  let states: Record<string, ProjectOverview>;
  let takeBackHeight: () => void;
  /** What the user decides in each dialog. */
  const dialogs = {
    details: vi.fn(),
    build: vi.fn(),
    readiness: vi.fn(),
    remove: vi.fn(),
    capsule: vi.fn(),
  };

  // The answers are functions that read projects and states when they are called. A test can
  // therefore replace states['a'] after this setup, even after the page is open, and the next
  // request sees the new value.
  beforeEach(() => {
    localStorage.clear();
    takeBackHeight = layOutLists();
    // The mocks are shared by all tests here. Resetting drops both calls and results, so a dialog
    // that a test does not prepare returns undefined, which the service takes as a cancelled
    // dialog.
    for (const dialog of Object.values(dialogs)) dialog.mockReset();
    bridge = installFakeBridge();
    projects = ['a', 'b', 'c'].map((id) => project(id));
    states = { a: state(), b: state(), c: state() };
    bridge.answer('project:list', () => projects);
    // Mirrors the two ways of asking: without ids it answers for every known project, with ids
    // just for those. The first test tells a full load from a partial one by this payload.
    bridge.answer('project:states', (input) => {
      const ids: string[] = Object(input).ids ?? Object.keys(states);
      return Object.fromEntries(ids.map((id) => [id, states[id]]));
    });
    bridge.answer('project:get', (input) => project(Object(input).id));
    bridge.answer('project:state', (input) => states[Object(input).id]);
    bridge.answer('project:intakePrepare', () => READY);
    bridge.answer('project:build', () => ({ action: 'run' }));
    TestBed.configureTestingModule({
      providers: [
        ...windowProviders,
        provideRouter([]),
        { provide: ProjectDialogs, useValue: dialogs },
      ],
    });
  });
  afterEach(() => {
    takeBackHeight();
    bridge.remove();
  });

  async function open() {
    const fixture = TestBed.createComponent(ProjectsComponent);
    const page: HTMLElement = fixture.nativeElement;
    document.body.append(page);
    // Gives the bridge's answers 20 ms of real time to arrive, then waits for Angular to render
    // what they changed. The pause comes first because whenStable alone could return before an
    // answer has started any work.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve, 20));
      await fixture.whenStable();
    };
    await settle();
    return {
      page,
      settle,
      names: () => [...page.querySelectorAll('header strong')].map((name) => name.textContent),
    };
  }

  it('lists the last changed first, and leaves them there while they are built', async () => {
    const { page, names, settle } = await open();
    expect(names()).toEqual(['Project c', 'Project b', 'Project a']);
    // The state has to change before the event is sent, since the event only makes the page ask
    // again for the state of this project.
    states['a'] = state({ status: 'building', label: 'Building 2 of 2', currentSpec: 'Login' });
    bridge.tell('event:project-updated', project('a', { updatedAt: '2027-02-01T00:00:00.000Z' }));
    // The new label proves that the event was handled. Only then does the unchanged order mean
    // something: by date, project a would now come first, with 1 February against 3 January for c.
    await vi.waitFor(() => expect(page.textContent).toContain('Building 2 of 2'));
    await settle();
    expect(names()).toEqual(['Project c', 'Project b', 'Project a']);
    // The first request asks for all states, the second only for the project that changed. A full
    // reload on each event would fail here.
    expect(bridge.payloadsOf('project:states')).toEqual([{}, { ids: ['a'] }]);
  });

  it('keeps the projects when their states cannot be read', async () => {
    // Only the states fail; the list itself is still answered. The page has to show the three
    // projects and the reason side by side.
    bridge.answer('project:states', () => {
      throw new Error('The disk is busy.');
    });
    const { page, names } = await open();
    expect(names()).toHaveLength(3);
    expect(page.textContent).toContain('Project status could not be refreshed. The disk is busy.');
  });

  it('pauses a build that waits for an answer, while another project is being prepared', async () => {
    states['a'] = state({ status: 'waiting', action: 'pause', actionLabel: 'Pause' });
    // This promise never settles, so project b stays in preparation for the whole test. Pausing a
    // must work in the meantime, and the build dialog cannot open because it comes after the
    // preparation.
    bridge.answer('project:intakePrepare', () => new Promise(() => {}));
    const { settle } = await open();
    findControl('Start build — Project b').click();
    await settle();
    findControl('Pause — Project a').click();
    await settle();
    expect(bridge.payloadsOf('project:pause')).toEqual([{ id: 'a' }]);
    expect(dialogs.build).not.toHaveBeenCalled();
  });

  // Calls the service method of that name for project a, without a page. The promise gives the
  // outcome as an object with a kind, such as started, cancelled or openSpec.
  const build = (mode: 'build' | 'rebuild' = 'build') =>
    TestBed.inject(ProjectActionsService)[mode]('a');

  it('prepares the specs, asks how to build, and builds like that', async () => {
    // "Two" is in both lists on purpose. The toast must count distinct specs, One, Two and Three,
    // and so say 3, while its detail still speaks of 2 completed drafts.
    const prepared = { ...READY, drafted: ['One', 'Two'], repaired: ['Two', 'Three'] };
    bridge.answer('project:intakePrepare', () => prepared);
    dialogs.build.mockResolvedValue({ checkpointResolution: 'continue', providerId: 'p' });
    expect(await build()).toEqual({ kind: 'started' });
    // The dialog's choices are passed on as they are, joined by the project id and a mode that the
    // dialog did not give.
    expect(bridge.payloadsOf('project:build')).toEqual([
      { id: 'a', checkpointResolution: 'continue', providerId: 'p', mode: 'continue' },
    ]);
    expect(shownToasts()).toEqual([
      expect.stringMatching(/^Prepared 3 specs for building: Completed 2 draft specs with AI/),
      'Build started: Follow progress in the Vibe panel.',
    ]);
  });

  it('leads to a spec that keeps the project from being ready', async () => {
    bridge.answer('project:intakePrepare', () => ({ ...READY, contract: { ready: false } }));
    // The dialog names only the spec's id. The file name in the outcome is looked up in the
    // project's state, where spec 2 has specs/2.md.
    dialogs.readiness.mockResolvedValue({ kind: 'openSpec', specId: '2' });
    expect(await build()).toEqual({ kind: 'openSpec', specId: '2', fileName: 'specs/2.md' });
    expect(dialogs.build).not.toHaveBeenCalled();
  });

  // Each row holds a name, the changes to the default state, and the part of the dialog data that
  // must come of them. The pending field stays 2 in all rows, yet pendingCount is 2, 1 and 0 where
  // it is checked, which matches total minus built. In the paused row both specs can be resumed,
  // but only the one whose saved continuation no longer fits counts as diverged.
  it.each<[string, Partial<ProjectOverview>, Partial<ProjectBuildDialogData>]>([
    ['the first build', {}, { mode: 'run', pendingCount: 2 }],
    [
      'failed specs',
      { action: 'retry', built: 1, failed: 1 },
      { mode: 'retry', pendingCount: 1, failedCount: 1 },
    ],
    [
      'a paused spec whose files have changed',
      {
        status: 'paused',
        action: 'resume',
        specs: [
          spec('1', { status: 'paused', errorMessage: 'The saved continuation no longer fits.' }),
          spec('2', { status: 'paused', errorMessage: 'You paused it.' }),
        ],
      },
      {
        mode: 'resume',
        resumableCount: 2,
        divergedCount: 1,
        divergedSpecs: [{ title: 'Spec 1', reason: 'The saved continuation no longer fits.' }],
      },
    ],
    [
      'the final checks',
      {
        action: 'verify',
        built: 2,
        verification: {
          status: 'accepted',
          at: '',
          changedAt: null,
          checks: (['passed', 'failed'] as const).map((status) => {
            // Both checks have exit code 0, so only their status tells them apart. The expected
            // list has a single entry, which means the passed check must be left out.
            return { label: status, command: '', status, exitCode: 0, summary: '' };
          }),
        },
      },
      {
        mode: 'checks',
        pendingCount: 0,
        failingChecks: [expect.objectContaining({ label: 'failed' })],
      },
    ],
  ])('describes %s before it asks', async (_name, given, asked) => {
    states['a'] = state(given);
    // The mocked dialog returns undefined, so the run ends as cancelled after the dialog was
    // asked, and no build request may be sent.
    expect(await build()).toEqual({ kind: 'cancelled' });
    expect(dialogs.build).toHaveBeenCalledWith(expect.objectContaining(asked));
    expect(bridge.payloadsOf('project:build')).toEqual([]);
  });

  it('says that there is nothing to build', async () => {
    // A null action means that nothing is left to do. The two runs differ only in the verification
    // status: passed checks are mentioned in the toast, while no_checks must not claim that
    // anything passed.
    const done = { status: 'completed', label: 'Built', detail: 'Fine.', action: null } as const;
    const verification = { status: 'passed', at: '', checks: [], changedAt: null } as const;
    states['a'] = state({ ...done, verification });
    expect(await build()).toEqual({ kind: 'cancelled' });
    // Nothing has checked this one.
    states['a'] = state({ ...done, verification: { ...verification, status: 'no_checks' } });
    await build();
    expect(shownToasts()).toEqual(['Built — the final checks pass.: Fine.', 'Built: Fine.']);
  });

  it('deletes none of several projects while one of them is being built', async () => {
    const actions = TestBed.inject(ProjectActionsService);
    // One queued project blocks the whole request, even though project a is only a draft. The
    // refusal comes before the dialog, so the user is not asked about a deletion that cannot
    // happen.
    expect(await actions.remove([project('a'), project('b', { status: 'queued' })])).toBe(false);
    expect(dialogs.remove).not.toHaveBeenCalled();
    dialogs.remove.mockResolvedValue({ trashFolder: false });
    bridge.answer('project:remove', () => ({ id: 'a', trashed: false }));
    expect(await actions.remove([project('a')])).toBe(true);
    expect(dialogs.remove).toHaveBeenCalledWith({ names: ['Project a'], folder: '/code/a' });
  });

  it('never moves a project when its details are edited', async () => {
    dialogs.details.mockResolvedValue({
      name: 'New',
      description: '',
      workspaceRoot: '/elsewhere',
      aiRules: [],
      agentProviderId: null,
      agentModel: null,
      adoptExisting: false,
    });
    bridge.answer('project:update', () => project('a', { name: 'New' }));
    await TestBed.inject(ProjectActionsService).editDetails(project('a'));
    const [sent] = bridge.payloadsOf('project:update');
    // The dialog returned another folder, /elsewhere, and the patch must drop it. The check is on
    // the payload because the answer of the bridge would look the same either way.
    expect(Object(sent).patch).not.toHaveProperty('workspaceRoot');
  });

  it('leads from the address of a project into its workspace, or back to the list', async () => {
    const router = TestBed.inject(Router);
    // Both ways of navigating are stubbed because the router has no routes here. The test only
    // checks where the component wanted to go.
    const navigate = vi.spyOn(router, 'navigate').mockResolvedValue(true);
    const navigateByUrl = vi.spyOn(router, 'navigateByUrl').mockResolvedValue(true);
    bridge.answer('project:openIde', (input) => {
      if (Object(input).id === 'gone') throw new Error('This project no longer exists.');
      return { id: 'task' };
    });
    const fixture = TestBed.createComponent(ProjectOpenComponent);
    fixture.componentRef.setInput('id', 'a');
    await fixture.whenStable();
    // Replacing the history entry keeps the forwarding address out of it, so going back does not
    // open the project again.
    const replaceUrl = { replaceUrl: true };
    await vi.waitFor(() =>
      expect(navigate).toHaveBeenCalledWith(['/projects', 'a', 'workspace', 'task'], replaceUrl),
    );
    // The same component gets another id, so it has to react to the change of its input and not
    // just to its creation. The bridge refuses this one, which leads back to the list with a
    // toast.
    fixture.componentRef.setInput('id', 'gone');
    await fixture.whenStable();
    await vi.waitFor(() => expect(navigateByUrl).toHaveBeenCalledWith('/projects', replaceUrl));
    expect(shownToasts()).toEqual(['Could not open project: This project no longer exists.']);
  });
});
