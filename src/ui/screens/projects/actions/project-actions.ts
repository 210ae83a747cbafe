/*
 * Carries out what a user asks of a project: create, plan, build, pause, edit, delete and open.
 * Most actions follow one path: guard, ask in a dialog, call the store, tell the outcome in a
 * toast. `orTell` wraps the steps that may fail, shows the failure under the given title and
 * yields no value, which callers turn into null, false or a cancelled outcome. A build goes
 * further: it reads state and project, has the specs made ready, lets the user confirm the agent,
 * and then starts.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Service, inject } from '@angular/core';
import { Router } from '@angular/router';

import type { ProjectOverview } from '#shared/projects/project-state';
import type { Project } from '#shared/records/project';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { revealInFolderLabel } from '../../../kit/keyboard/platform';
import { AiAvailabilityService } from '../../../services/ai-availability';
import { ProjectStore, isBeingBuilt } from '../../../services/project-store';
import { ToastService } from '../../../services/toast';
import { WantedFile } from '../../workspace/wanted-file';
import {
  type ProjectBuildChoice,
  ProjectDialogs,
  type ReadinessDecision,
} from '../dialogs/project-dialogs';
import { openProjectPlanDialog, openSpecsUpdateDialog } from './ai-plans';
import { type BuildMode, describeBuild, preparationNews, startedTitle } from './build-request';

/**
 * Tells the calling screen what to do next. Only `openSpec` carries data, so `kind` has to be
 * tested before the spec is read.
 */
export type BuildOutcome =
  | { readonly kind: 'started' | 'paused' | 'cancelled' }
  /** The user wants to see this spec first. Its file is null when it is not there any more. */
  | { readonly kind: 'openSpec'; readonly specId: string; readonly fileName: string | null };

/**
 * The answer to whether a build may go on. A decision to build anyway is turned into 'ready'
 * beforehand, so `startBuild` need not tell the two apart.
 */
type Readiness =
  | { readonly kind: 'ready' | 'cancelled' }
  | Extract<ReadinessDecision, { readonly kind: 'openSpec' }>;

/**
 * Stands for more than a refusal by the user: it is also the outcome when something failed and was
 * told, or when there was nothing to build.
 */
const CANCELLED = { kind: 'cancelled' } as const;

/**
 * What the user can do with a project, on every screen in the same way. What fails is told here, and
 * the result says what came of it.
 */
@Service()
export class ProjectActionsService {
  private readonly store = inject(ProjectStore);
  private readonly dialogs = inject(ProjectDialogs);
  private readonly dialog = inject(Dialog);
  private readonly confirmations = inject(ConfirmService);
  private readonly availability = inject(AiAvailabilityService);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);

  readonly revealLabel = revealInFolderLabel();

  async createBlank(): Promise<void> {
    const project = await this.toasts.orTell('Project not created', async () => {
      // Null asks for the details of a new project, where `editDetails` passes the existing one.
      const details = await this.dialogs.details(null);
      if (!details) return null;
      // Copies the rules into a fresh array instead of handing on the list from the dialog.
      const created = await this.store.create({ ...details, aiRules: [...details.aiRules] });
      this.toasts.success(
        'Project created',
        details.adoptExisting
          ? 'Your existing folder is now a project.'
          : 'Add specs in the specs folder, or plan them with AI.',
      );
      return created;
    });
    // Outside the wrapper on purpose: if opening fails, the project still exists, and the user
    // must not read that it was not created.
    if (project) await this.openIde(project);
  }

  async planWithAi(): Promise<void> {
    // Checked before the dialog opens, so nobody describes a whole project and then learns that no
    // AI is set up.
    if (!(await this.availability.ensureConfigured())) return;
    const project = await openProjectPlanDialog(this.dialog, this.store);
    if (!project) return;
    this.toasts.success(
      'Project planned',
      'Review the specs, then start the build from the Vibe panel.',
    );
    // The specs serve only to choose the file to show. If they cannot be read, the empty list
    // leaves `first` undefined and the project opens without a file.
    const [first] = await this.store.specs(project.id).catch(() => []);
    await this.openIde(project, first ? { file: first.fileName } : {});
  }

  /** Starts, pauses, resumes or checks, whichever the project needs. */
  async build(projectId: string): Promise<BuildOutcome> {
    const [state, project] = await this.read(projectId);
    // Either may be null, for instance when the project is gone, and then there is nothing to act
    // on.
    if (!state || !project) return CANCELLED;
    if (state.action === 'pause') {
      await this.pause(projectId);
      return { kind: 'paused' };
    }
    // Pausing is dealt with above, so any other action means that work is left, and continuing
    // covers it.
    if (state.action) return this.startBuild(project, state, 'continue');
    // Completed alone is not enough: the final checks must have passed too. Otherwise the label of
    // the state is shown, so a project with unproved work is not announced as passing.
    const isProved = state.status === 'completed' && state.verification?.status === 'passed';
    this.toasts.info(isProved ? 'Built — the final checks pass.' : state.label, state.detail);
    // Nothing was started, so the caller is told the same as after a refusal.
    return CANCELLED;
  }

  async rebuild(projectId: string): Promise<BuildOutcome> {
    const agreed = await this.confirmations.confirm({
      title: 'Rebuild every spec?',
      message:
        'Every spec is marked to build again, in order. Files already in the project folder are kept and updated by the new build.',
      confirmText: 'Rebuild all',
    });
    if (!agreed) return CANCELLED;
    // Read after the confirmation, as the state may have changed while the question was open.
    const [state, project] = await this.read(projectId);
    return state && project ? this.startBuild(project, state, 'rebuild') : CANCELLED;
  }

  /**
   * Failure is told here and not passed on, so `build` reports 'paused' once this returns,
   * whichever way it went.
   */
  async pause(projectId: string): Promise<void> {
    await this.toasts.orTell('Could not pause', async () => {
      await this.store.pause(projectId);
      this.toasts.info(
        'Pausing safely',
        'Completed work is kept. Resume continues from the same point.',
      );
    });
  }

  async startBuild(
    project: Project,
    state: ProjectOverview,
    mode: BuildMode,
  ): Promise<BuildOutcome> {
    // Comes before the choice of an agent, because specs that are not ready may end the attempt or
    // send the user to one of them.
    const readiness = await this.ensureReady(project);
    if (readiness.kind === 'openSpec') {
      const { specId } = readiness;
      // The decision names the spec by id alone, so its file is looked up in the overview. Null
      // tells the screen that the spec is not listed there.
      const fileName = state.specs.find(({ id }) => id === specId)?.fileName ?? null;
      return { kind: 'openSpec', specId, fileName };
    }
    if (readiness.kind !== 'ready') return CANCELLED;
    const started = await this.toasts.orTell('Build not started', async () => {
      // Closing the dialog gives false, which ends in the cancelled outcome without a toast.
      const choice = await this.confirmAgent(project, state, mode);
      if (!choice) return false;
      // The title combines the state from before the build with the action the store says it took,
      // so both are needed here.
      const { action } = await this.store.build(project.id, { ...choice, mode });
      this.toasts.info(startedTitle(state, mode, action), 'Follow progress in the Vibe panel.');
      return true;
    });
    // False after a refusal and no value after a failure both count as cancelled.
    return started ? { kind: 'started' } : CANCELLED;
  }

  /** Has the specs completed as far as that can be done, and asks the user about the rest. */
  async ensureReady({ id, name }: Project): Promise<Readiness> {
    const readiness = await this.toasts.orTell('Readiness could not be checked', async () => {
      // More than a question: it can complete drafts and fill in gaps in the specs, which is why
      // news about it may follow even if no build comes of this.
      const preparation = await this.store.intakePrepare(id);
      const news = preparationNews(preparation);
      if (news) this.toasts.info(news.title, news.body);
      // The dialog is reserved for what preparation could not settle.
      if (preparation.contract.ready) return { kind: 'ready' } as const;
      const decision = await this.dialogs.readiness({ projectId: id, projectName: name });
      // Building anyway counts as ready. A wish to see a spec is passed through as it is, and a
      // closed dialog gives undefined, which becomes cancelled below.
      return decision?.kind === 'build' ? ({ kind: 'ready' } as const) : decision;
    });
    return readiness ?? CANCELLED;
  }

  /** Undefined when the user thought better of it. */
  confirmAgent(
    project: Project,
    state: ProjectOverview,
    mode: BuildMode,
  ): Promise<ProjectBuildChoice | undefined> {
    return this.dialogs.build(describeBuild(project, state, mode));
  }

  /** The changed project, or null when nothing changed. */
  async updateSpecsWithAi(project: Project): Promise<Project | null> {
    // A build works from the specs, so they are not rewritten while it runs. This comes first
    // because it needs neither a dialog nor the AI.
    if (isBeingBuilt(project)) {
      this.toasts.info('Pause the build before updating specs with AI.');
      return null;
    }
    if (!(await this.availability.ensureConfigured())) return null;
    const updated = await openSpecsUpdateDialog(this.dialog, this.store, project.id);
    if (!updated) return null;
    this.toasts.success('Specs updated', 'Review the changes in the specs folder before building.');
    return updated;
  }

  /** The changed project, or null when nothing changed. */
  async editDetails(project: Project): Promise<Project | null> {
    const updated = await this.toasts.orTell('Project not updated', async () => {
      const details = await this.dialogs.details(project);
      if (!details) return null;
      // Picks the fields that can be changed. What matters just at creation, such as
      // `adoptExisting`, is not sent along.
      const { name, description, aiRules, agentProviderId, agentModel } = details;
      const saved = await this.store.update(project.id, {
        name,
        description,
        aiRules: [...aiRules],
        agentProviderId,
        agentModel,
      });
      // The store answers with nothing when the project is gone. Throwing turns that into a
      // failure that the wrapper tells, where returning null would look like a closed dialog.
      if (!saved) throw new Error('This project no longer exists.');
      this.toasts.success('Project updated');
      return saved;
    });
    return updated ?? null;
  }

  /** Answers whether all of them are gone. */
  async remove(projects: readonly Project[]): Promise<boolean> {
    // Taking the first apart gives both the check for an empty list and the test for a single
    // project.
    const [first, ...others] = projects;
    if (!first) return false;
    // One running build stops the whole deletion, so a selection is not removed in part.
    if (projects.some(isBeingBuilt)) {
      this.toasts.info('Pause the running build before deleting its project.');
      return false;
    }
    const isRemoved = await this.toasts.orTell('Delete failed', async () => {
      const isSingle = others.length === 0;
      // The folder is named for a single project only. For several, spreading false adds no
      // property at all, and the dialog gets just the names.
      const choice = await this.dialogs.remove({
        names: projects.map(({ name }) => name),
        ...(isSingle && { folder: first.workspaceRoot }),
      });
      if (!choice) return false;
      // A single project and a selection have separate calls in the store, but the user's choice
      // about the folder goes to both.
      if (isSingle) await this.store.remove(first.id, choice);
      else
        await this.store.removeMany(
          projects.map(({ id }) => id),
          choice,
        );
      this.toasts.success(
        isSingle ? 'Project deleted' : `${projects.length} projects deleted`,
        choice.trashFolder ? 'The folder was moved to the Trash.' : 'The project folder was kept.',
      );
      return true;
    });
    // True only after the store has finished. A refusal gives false and a failure gives undefined,
    // which is turned into false here.
    return isRemoved ?? false;
  }

  async reveal({ id }: Project): Promise<void> {
    // The label depends on the platform and is lowercased to stand inside the sentence.
    await this.toasts.orTell(`Could not ${this.revealLabel.toLowerCase()}`, () =>
      this.store.revealFolder(id),
    );
  }

  async openBuildCapsule({ id, name }: Project): Promise<void> {
    await this.dialogs.capsule({ projectId: id, projectName: name });
  }

  /** Answers whether the project is open in the workspace now. */
  async openIde(
    { id }: Pick<Project, 'id'>,
    { replaceUrl = false, file }: { readonly replaceUrl?: boolean; readonly file?: string } = {},
  ): Promise<boolean> {
    // The store has to open the project first, because the route needs the id of the workspace it
    // returns.
    const workspace = await this.toasts.orTell('Could not open project', () =>
      this.store.openIde(id),
    );
    if (!workspace) return false;
    // The file travels as navigation info, not in the address, so a reload or a copied address
    // does not ask for it again. The router's own answer is returned, so a refused navigation also
    // counts as not open.
    return this.router.navigate(['/projects', id, 'workspace', workspace.id], {
      replaceUrl,
      ...(file && { info: new WantedFile(file) }),
    });
  }

  /**
   * Reads state and project side by side. The state is asked for each time, while the project is
   * taken from the loaded list when it is there and fetched otherwise.
   */
  private read(projectId: string): Promise<[ProjectOverview | null, Project | null]> {
    const known = this.store.projects().find(({ id }) => id === projectId);
    return Promise.all([this.store.state(projectId), known ?? this.store.get(projectId)]);
  }
}
