/*
 * Reduces a project and its specs to one status, with the texts and the button action that go with
 * it, and keeps nothing between calls. deriveProjectState counts the specs, gathers the counts and
 * a few lookups into one facts object, and hands that to the rules in turn. The first rule that
 * returns a verdict wins, so the order of the rules is their priority: an active build hides a
 * pause, and a pause hides failures. Later rules lean on what earlier ones have ruled out. When no
 * rule answers, the project is partly built and the function itself supplies the in_progress
 * state.
 */
import type {
  Project,
  ProjectSpec,
  ProjectStatusReason,
  ProjectVerification,
} from '#shared/records/project';
import { counted } from '#shared/text/counted';

/** Where a project stands, and the one thing to do about it next. */
export interface ProjectState {
  readonly status:
    | 'waiting'
    | 'verifying'
    | 'building'
    | 'no_specs'
    | 'paused'
    | 'needs_attention'
    | 'completed'
    | 'unverified'
    | 'changed'
    | 'ready'
    | 'in_progress';
  readonly label: string;
  readonly detail: string;
  /**
   * Set only for a pause, a failure or accepted known failures; null in the other states.
   */
  readonly reason: ProjectStatusReason | null;
  /** What the build button does; null when there is nothing to do. */
  readonly action: 'pause' | 'resume' | 'retry' | 'verify' | 'start' | 'rebuild_changed' | null;
  readonly actionLabel: string | null;
  /**
   * The four counts after this one need not add up to it: a paused spec without a stale reason,
   * for one, is in none of them.
   */
  readonly total: number;
  readonly built: number;
  readonly failed: number;
  /** Built before, and to be built again. */
  readonly changed: number;
  /** Never built yet. */
  readonly pending: number;
  /** The title of the spec that is being built. */
  readonly currentSpec: string | null;
  readonly verification: ProjectVerification | null;
}

/** The same with what else the screen of one project shows. */
export interface ProjectOverview extends ProjectState {
  readonly specs: readonly ProjectSpec[];
  /** The project's folder is not there. */
  readonly folderMissing: boolean;
}

/** A build has the files for itself. */
export const isBuildActive = (state: Pick<ProjectState, 'status'> | null): boolean =>
  state !== null && ['building', 'verifying', 'waiting'].includes(state.status);

/** What a reason says where the project has no words of its own for it. */
export const REASON_TEXT: Readonly<Record<ProjectStatusReason, string>> = {
  user: 'You paused the build. Resume continues where it stopped.',
  decision: 'Files changed since the last checkpoint. Choose which files to keep before resuming.',
  checkpoint: 'Progress is saved at a checkpoint. Resume to continue the same spec.',
  environment: 'A tool needed to verify the build is missing. Install it, then resume.',
  interrupted: 'Orvane closed while building. Progress is saved; resume to continue.',
  failed: 'The build stopped. Retry continues from the work already done.',
  final_checks:
    'Every spec is built, but the whole-project checks fail. Retry to let the agent repair them.',
  known_failures: 'Built, with failing checks you chose to accept.',
};

/**
 * What the rules read, computed once per call so that they all judge the same numbers.
 */
type Facts = Pick<
  ProjectState,
  'total' | 'built' | 'failed' | 'changed' | 'pending' | 'verification'
> & {
  readonly project: Project;
  readonly specs: readonly ProjectSpec[];
  readonly running: ProjectSpec | undefined;
  readonly paused: ProjectSpec | undefined;
  readonly pendingRequests: number;
  readonly isBuilding: boolean;
  /**
   * False for a project without specs, although zero of zero would match.
   */
  readonly allBuilt: boolean;
  readonly progress: string;
};

/**
 * A rule must give status, label and detail. The optional fields it leaves out become null in the
 * final state, and it has no way to replace the counts.
 */
type Verdict = Pick<ProjectState, 'status' | 'label' | 'detail'> &
  Partial<Pick<ProjectState, 'reason' | 'action' | 'actionLabel' | 'currentSpec'>>;

/**
 * False passes the decision on to the next rule.
 */
type Rule = (facts: Facts) => Verdict | false;

/** The first that says something holds. */
const RULES: readonly Rule[] = [
  whileBuilding,
  ({ total }) =>
    total === 0 && {
      status: 'no_specs',
      label: 'No specs yet',
      detail: 'Add a spec in the specs folder, or plan the project with AI.',
    },
  whenPaused,
  whenFailed,
  whenAllBuilt,
  ({ changed, pending }) =>
    changed > 0 &&
    pending === 0 && {
      status: 'changed',
      label: `${changed} changed`,
      detail:
        changed === 1
          ? 'A spec was edited after being built.'
          : `${changed} specs were edited after being built.`,
      action: 'rebuild_changed',
      actionLabel: changed === 1 ? 'Rebuild changed spec' : `Rebuild ${changed} changed specs`,
    },
  ({ built, changed, total }) =>
    built === 0 &&
    changed === 0 && {
      status: 'ready',
      label: `${counted(total, 'spec')} ready`,
      detail: 'Specs are written and nothing is built yet.',
      action: 'start',
      actionLabel: 'Start build',
    },
];

/**
 * Sums up a project: `specs` are its specs in order, without skills, and `pendingRequests` counts
 * what its agents ask the user right now.
 */
export function deriveProjectState(
  project: Project,
  specs: readonly ProjectSpec[],
  { pendingRequests = 0 }: { readonly pendingRequests?: number } = {},
): ProjectState {
  const count = (isCounted: (spec: ProjectSpec) => boolean) => specs.filter(isCounted).length;
  // The counts can overlap: a failed spec that has a stale reason is in both failed and changed. A
  // queued spec is either changed or pending, depending on that reason, and a done spec is never
  // changed, even if it has one.
  const counts = {
    total: specs.length,
    built: count(({ status }) => status === 'done'),
    failed: count(({ status }) => status === 'failed'),
    changed: count(
      ({ status, staleReason }) => status !== 'done' && status !== 'running' && !!staleReason,
    ),
    pending: count(({ status, staleReason }) => status === 'queued' && !staleReason),
    verification: project.verification,
  };
  const { total, built } = counts;
  // A queued project already counts as building here, so the pause and failure rules are not asked
  // while a build waits to start.
  const facts: Facts = {
    ...counts,
    project,
    specs,
    running: specs.find(({ status }) => status === 'running'),
    paused: specs.find(({ status }) => status === 'paused'),
    pendingRequests,
    isBuilding: project.status === 'running' || project.status === 'queued',
    allBuilt: total > 0 && built === total,
    progress: `${built} / ${total} built`,
  };
  const none = { reason: null, action: null, actionLabel: null, currentSpec: null };
  // Stops at the first verdict, so moving a rule in the list changes which state is shown when
  // several hold.
  for (const rule of RULES) {
    const verdict = rule(facts);
    // The spread order matters: the null defaults come before the verdict so that whatever the
    // rule did set replaces them.
    if (verdict) return { ...counts, ...none, ...verdict };
  }
  // At least 1 here, since the rules above took the empty and the fully built project. With 5
  // specs, 3 done and 2 queued, the label reads "3 / 5 built", the detail says 2 specs are
  // waiting, and the button says "Resume build (3/5)".
  const waiting = total - built;
  return {
    ...counts,
    ...none,
    status: 'in_progress',
    label: facts.progress,
    detail:
      waiting === 1
        ? '1 spec is waiting to be built.'
        : `${waiting} specs are waiting to be built.`,
    action: 'resume',
    actionLabel: `Resume build (${built}/${total})`,
  };
}

/**
 * Written as a function declaration, like the other named rules, because the rule list above uses
 * it while the module loads. A const arrow function down here would not be initialised yet and
 * would throw.
 */
function whileBuilding(facts: Facts): Verdict | false {
  const { project, specs, running, pendingRequests, isBuilding, allBuilt } = facts;
  if (!isBuilding) return false;
  // Without the const assertion the action would widen to string and no longer fit the verdict
  // type.
  const pause = { action: 'pause', actionLabel: 'Pause' } as const;
  const currentSpec = running?.title ?? null;
  // Comes before the other cases because an open question outranks them: the user has to answer,
  // even if a spec is marked as running.
  if (pendingRequests > 0) {
    return {
      status: 'waiting',
      label: 'Waiting for your answer',
      detail:
        pendingRequests === 1
          ? 'The agent asked a question. Answer it to continue.'
          : `The agent is waiting on ${pendingRequests} answers. Answer them to continue.`,
      currentSpec,
      ...pause,
    };
  }
  const isQueued = project.status === 'queued';
  // Building with every spec done and none running leaves only the final checks. A queued project
  // is excluded, as it has not started and is shown as starting instead.
  if (!isQueued && !running && allBuilt) {
    return {
      status: 'verifying',
      label: 'Running final checks',
      detail:
        'Every spec is built. Checking that the whole project builds and its tests pass, and repairing what fails.',
      ...pause,
    };
  }
  // This is the position in the spec list, not the number built: the second of 5 specs gives
  // "Building 2 of 5". The running spec was found in this same array, so indexOf cannot return -1.
  const place = running ? `Building ${specs.indexOf(running) + 1} of ${specs.length}` : 'Building';
  const preparing = isQueued
    ? 'Preparing the agent and the workspace.'
    : 'Preparing the next spec.';
  return {
    status: 'building',
    label: isQueued ? 'Starting…' : place,
    detail: running ? `Building “${running.title}”.` : preparing,
    currentSpec,
    ...pause,
  };
}

/**
 * Reasons without an entry get the plain "Resume" label.
 */
const PAUSED_ACTIONS: { readonly [Reason in ProjectStatusReason]?: string } = {
  decision: 'Review and resume',
  final_checks: 'Resume and decide',
};

function whenPaused({ project, paused, progress, failed }: Facts): Verdict | false {
  // One paused spec is enough, whatever the project's own status says once it is not building.
  if (project.status !== 'paused' && !paused) return false;
  const { statusReason, statusDetail } = project;
  // A missing reason counts as a pause by the user. So does "failed", whose standard text speaks
  // of retrying while the button here resumes.
  const reason = statusReason && statusReason !== 'failed' ? statusReason : 'user';
  // The detail goes from specific to general: the project's own text, the paused spec's error,
  // then the standard sentence. Using || also skips empty texts. With 3 of 5 built and 1 failed,
  // the label is "Paused · 3 / 5 built · 1 failed".
  return {
    status: 'paused',
    label:
      reason === 'final_checks'
        ? 'Paused · final checks failing'
        : `Paused · ${progress}${failed > 0 ? ` · ${failed} failed` : ''}`,
    reason,
    detail: statusDetail || paused?.errorMessage || REASON_TEXT[reason],
    action: 'resume',
    actionLabel: PAUSED_ACTIONS[reason] ?? 'Resume',
  };
}

function whenFailed(facts: Facts): Verdict | false {
  const { project, specs, failed, allBuilt, progress, verification } = facts;
  // A project can be failed without any failed spec; the part after the next block handles that.
  if (failed === 0 && project.status !== 'failed') return false;
  const attention = { status: 'needs_attention', action: 'retry' } as const;
  if (failed > 0) {
    const titles = specs.filter(({ status }) => status === 'failed').map(({ title }) => title);
    // At most three titles are named: with 5 failed specs the text lists three and adds "and 2
    // more".
    const more = failed > 3 ? ` and ${failed - 3} more` : '';
    return {
      ...attention,
      label: `${failed} failed · ${progress}`,
      reason: 'failed',
      detail:
        project.statusDetail ||
        `${titles.slice(0, 3).join(', ')}${more} failed. Work that succeeded is kept.`,
      actionLabel: failed === 1 ? 'Retry failed spec' : `Retry ${failed} failed specs`,
    };
  }
  // Reached only with no failed spec. The checks are blamed only if every spec is built; otherwise
  // the build itself stopped.
  const isAboutChecks =
    allBuilt && (project.statusReason === 'final_checks' || verification?.status === 'failed');
  const reason = isAboutChecks ? 'final_checks' : 'failed';
  return {
    ...attention,
    label: isAboutChecks ? 'Final checks failed' : 'Build stopped',
    reason,
    detail: project.statusDetail || REASON_TEXT[reason],
    actionLabel: isAboutChecks ? 'Repair failing checks' : 'Retry',
  };
}

function whenAllBuilt({ project, allBuilt, verification }: Facts): Verdict | false {
  if (!allBuilt) return false;
  // All specs being done is not enough to be completed; the project's own status must say so too.
  if (project.status !== 'completed') {
    return {
      status: 'unverified',
      label: 'Final checks not run',
      detail:
        'Every spec is built, but the whole-project checks (build and tests) have not run on this version yet.',
      action: 'verify',
      actionLabel: 'Run final checks',
    };
  }
  const checks = verification?.checks ?? [];
  // Tested before the change marker, so accepted failures keep this state even if files changed
  // later. Every check that is not "passed" is listed, not just those marked failed.
  if (project.statusReason === 'known_failures') {
    const failing = checks.filter(({ status }) => status !== 'passed').map(({ label }) => label);
    return {
      status: 'completed',
      label: 'Built · known failures',
      reason: 'known_failures',
      detail:
        project.statusDetail ||
        (failing.length > 0
          ? `Accepted failing checks: ${failing.join(', ')}.`
          : REASON_TEXT.known_failures),
      action: 'verify',
      actionLabel: 'Run final checks again',
    };
  }
  if (verification?.changedAt) {
    return {
      status: 'unverified',
      label: 'Changed since checked',
      detail:
        'Files changed after the final checks passed (for example from Vibe). Run the checks again to confirm the project still builds and its tests pass.',
      action: 'verify',
      actionLabel: 'Run final checks',
    };
  }
  // No action is set, so there is no button in this state.
  if (verification?.status === 'no_checks') {
    return {
      status: 'completed',
      label: 'Built · no automated checks',
      detail:
        'Every spec is built. This project has no build or test command, so nothing was checked automatically.',
    };
  }
  // Only 0 and 1 have wording of their own; 3 checks fall through to "all 3 final checks pass".
  const passed: Readonly<Record<number, string>> = {
    0: 'Every spec is built and the final checks pass.',
    1: 'Every spec is built and the final check passes.',
  };
  return {
    status: 'completed',
    label: 'Built',
    detail:
      passed[checks.length] ?? `Every spec is built and all ${checks.length} final checks pass.`,
  };
}
