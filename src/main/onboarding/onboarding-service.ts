/*
 * Keeps the user's progress through the first steps as one JSON text in the settings store. Each
 * change builds a whole state, writes it and hands back the same object, so callers need no second
 * read. Reading starts from the empty state and lays over it only those stored fields that pass a
 * check. Whether the samples are installed is asked of the sample module on each read, so the copy
 * in the stored text is not used.
 */
import { oneOf } from '#shared/one-of';
import {
  ONBOARDING_PROGRESS,
  ROLES,
  type OnboardingRole,
  type OnboardingState,
} from '#shared/records/onboarding';

import { safeParse } from '../database/client';
import { settingsRepo } from '../database/repos/settings-repo';
import { installSampleKnowledge, isSampleKnowledgeInstalled } from './sample-knowledge';

const STATE_KEY = 'onboarding.state.v1';

interface Completion {
  readonly role: OnboardingRole;
  readonly installSampleData: boolean;
  readonly downloadDefaultModelApproved?: boolean;
}

/** How far the user has come through the first steps. Each change answers the new state. */
export const onboardingService = {
  status: readState,

  // Also reopens an onboarding that was completed or skipped, and keeps the stored approval of the
  // model download.
  saveRole: (role: OnboardingRole): OnboardingState =>
    writeState({
      ...readState(),
      role,
      progress: 'in_progress',
      updatedAt: new Date().toISOString(),
      completedAt: null,
    }),

  /** Samples that cannot be added leave the state as it was, so that the user can try again. */
  async complete({
    role,
    installSampleData,
    downloadDefaultModelApproved = true,
  }: Completion): Promise<OnboardingState> {
    if (installSampleData) await installSampleKnowledge();
    const time = new Date().toISOString();
    // Built after the samples were added, so that sampleDataInstalled is looked up anew. Nothing
    // of the earlier state carries over.
    return writeState({
      ...emptyState(),
      progress: 'completed',
      role,
      downloadDefaultModelApproved,
      updatedAt: time,
      completedAt: time,
    });
  },

  // Keeps a role chosen earlier. A skipped state gets an end time too, so completedAt alone does
  // not tell it from a completed one.
  skip(): OnboardingState {
    const time = new Date().toISOString();
    return writeState({
      ...readState(),
      progress: 'skipped',
      updatedAt: time,
      completedAt: time,
    });
  },

  reset: (): OnboardingState => writeState(emptyState()),
};

/**
 * A function and not a constant, because the samples have to be looked up at each call.
 */
const emptyState = (): OnboardingState => ({
  schemaVersion: 1,
  progress: 'not_started',
  role: null,
  sampleDataInstalled: isSampleKnowledgeInstalled(),
  downloadDefaultModelApproved: true,
  updatedAt: null,
  completedAt: null,
});

/** What the stored text does not hold, or holds wrongly, is as at the beginning. */
function readState(): OnboardingState {
  // Object turns null into an empty object, so taking the fields out cannot fail whatever was
  // parsed.
  const { progress, role, downloadDefaultModelApproved, updatedAt, completedAt } = Object(
    safeParse<unknown>(settingsRepo.get(STATE_KEY), null),
  );
  // Only a stored false withdraws the approval of the download; a missing value counts as true.
  return {
    ...emptyState(),
    progress: oneOf(progress, ONBOARDING_PROGRESS, 'not_started'),
    role: ROLES.find((known) => known === role) ?? null,
    downloadDefaultModelApproved: downloadDefaultModelApproved !== false,
    updatedAt: textOrNull(updatedAt),
    completedAt: textOrNull(completedAt),
  };
}

const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);

function writeState(state: OnboardingState): OnboardingState {
  settingsRepo.set(STATE_KEY, JSON.stringify(state));
  return state;
}
