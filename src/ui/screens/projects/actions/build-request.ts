/*
 * Turns the state of a project into what is said around a build: the data of the dialog before it,
 * the title once it has begun, and the news about prepared specs. The functions are pure and keep
 * no state, so the caller decides when to read the overview and when to show the result. Dialog
 * and title share one test for the case in which only the final checks are left. Both put a
 * rebuild before that test, because a rebuild starts over even when everything is built.
 */
import { isCheckpointDivergence } from '#shared/projects/checkpoint-direction';
import type { BuildPreparation } from '#shared/projects/readiness';
import type { ProjectOverview } from '#shared/projects/project-state';
import type { Project } from '#shared/records/project';
import { counted } from '#shared/text/counted';

import type { ProjectBuildDialogData } from '../dialogs/project-dialogs';

/** "continue" leaves alone what is built; "rebuild" builds every spec again. */
export type BuildMode = 'continue' | 'rebuild';

/** Everything is built, and only the checks of the whole project are left to run. */
const isAboutChecks = ({ total, built, failed }: ProjectOverview): boolean =>
  total > 0 && built === total && failed === 0;

/** What the dialog before a build tells of the project. */
export function describeBuild(
  project: Project,
  state: ProjectOverview,
  mode: BuildMode,
): ProjectBuildDialogData {
  const isRebuild = mode === 'rebuild';
  // With 5 specs, 5 built and none failed, continuing means just running the checks. A project
  // without specs does not count as fully built.
  const checksOnly = !isRebuild && isAboutChecks(state);
  const paused = state.specs.filter(({ status }) => status === 'paused');
  // A subset of the paused specs: those whose message says that the checkpoint no longer fits.
  // They are counted among the resumable ones as well.
  const diverged = paused.filter(({ errorMessage }) => isCheckpointDivergence(errorMessage));
  const { verification } = state;
  // Stays empty unless only the checks are left and they have not passed. When they have not run
  // yet there is no verification, and the undefined becomes an empty list below.
  const failing = checksOnly && verification?.status !== 'passed' ? verification?.checks : [];
  // With 8 specs of which 5 are built, continuing gives 3 pending and 5 completed, while a rebuild
  // gives 8 and 0. The failed and changed counts are the same in both modes.
  return {
    project,
    mode: dialogMode(state, isRebuild, checksOnly),
    failingChecks: (failing ?? []).filter(({ status }) => status !== 'passed'),
    specCount: state.total,
    pendingCount: isRebuild ? state.total : state.total - state.built,
    failedCount: state.failed,
    completedCount: isRebuild ? 0 : state.built,
    staleCount: state.changed,
    resumableCount: paused.length,
    divergedCount: diverged.length,
    divergedSpecs: diverged.map(({ title, errorMessage }) => ({
      title,
      reason: errorMessage ?? '',
    })),
  };
}

/**
 * The order of the tests decides: a rebuild comes first, then the checks, then a retry. A paused
 * project whose next action is a retry is therefore shown as a retry.
 */
function dialogMode(
  { action, status }: ProjectOverview,
  isRebuild: boolean,
  checksOnly: boolean,
): ProjectBuildDialogData['mode'] {
  if (isRebuild) return 'run';
  if (checksOnly) return 'checks';
  if (action === 'retry') return 'retry';
  return status === 'paused' ? 'resume' : 'run';
}

/** Says which build has begun. */
export function startedTitle(
  state: ProjectOverview,
  mode: BuildMode,
  action: 'retry' | 'run',
): string {
  if (mode === 'rebuild') return 'Rebuilding every spec';
  if (isAboutChecks(state)) return 'Running the final checks';
  // One paused spec is enough, and it wins over a retry in the title.
  if (state.specs.some(({ status }) => status === 'paused')) {
    return 'Continuing from the saved checkpoint';
  }
  return action === 'retry' ? 'Retrying' : 'Build started';
}

/** Tells the user what was written into the specs before the build, or nothing when that is nothing. */
export function preparationNews({
  drafted,
  repaired,
}: Pick<BuildPreparation, 'drafted' | 'repaired'>):
  { readonly title: string; readonly body: string } | undefined {
  // A spec can be both drafted and repaired, and the set counts it once. Drafted a and b with
  // repaired b and c gives 3 prepared specs, of which the text calls 2 drafts.
  const { size } = new Set([...drafted, ...repaired]);
  if (size === 0) return undefined;
  const review = 'missing acceptance criteria or file lists. Review them in the specs folder.';
  const drafts = counted(drafted.length, 'draft spec');
  return {
    title: `Prepared ${counted(size, 'spec')} for building`,
    body:
      drafted.length > 0
        ? `Completed ${drafts} with AI and filled in ${review}`
        : `Filled in ${review}`,
  };
}
