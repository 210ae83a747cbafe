import type { CheckpointResumeAssessment } from './spec-checkpoint';

const CONFLICT = 'The saved continuation conflicts with';
const CONTINUE_ANYWAY = 'Continue from the current workspace to accept the files as they stand.';

/** Why a build does not go on from its checkpoint by itself, and what the user can do. */
export function describeDivergence({
  cause,
  changedIdentity,
  conflictingPaths,
}: Pick<CheckpointResumeAssessment, 'cause' | 'changedIdentity' | 'conflictingPaths'>): string {
  if (cause === 'agent_changed') {
    const changes = changedIdentity.length > 0 ? ` (${changedIdentity.join('; ')})` : '';
    return `The saved continuation was recorded by a different agent setup${changes}. No workspace files changed — Orvane will not let another model silently take over a half-finished spec. ${CONTINUE_ANYWAY}`;
  }
  if (cause === 'guidance_changed') {
    return `The saved continuation no longer matches the specification: its wording, completion contract or dependencies changed after the continuation was recorded. No workspace files changed. ${CONTINUE_ANYWAY}`;
  }
  const first = conflictingPaths.slice(0, 3).join(', ');
  const more = conflictingPaths.length > 3 ? ', …' : '';
  const paths = first && `: ${first}${more}`;
  return `${CONFLICT} ${conflictingPaths.length} workspace file change(s)${paths}. Review those files, then explicitly restart from the current workspace.`;
}

/** Whether it is the files that keep a build from going on. */
export const isFolderConflict = (message: string | null): boolean =>
  message?.startsWith(CONFLICT) ?? false;
