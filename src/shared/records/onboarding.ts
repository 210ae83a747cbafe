/** What the user mostly does. */
export const ROLES = [
  'developer',
  'operations',
  'support',
  'marketing',
  'finance',
  'personal',
] as const;
export type OnboardingRole = (typeof ROLES)[number];

export const ONBOARDING_PROGRESS = ['not_started', 'in_progress', 'completed', 'skipped'] as const;

/** How far the user has come through the first steps. */
export interface OnboardingState {
  readonly schemaVersion: 1;
  readonly progress: (typeof ONBOARDING_PROGRESS)[number];
  readonly role: OnboardingRole | null;
  readonly sampleDataInstalled: boolean;
  readonly downloadDefaultModelApproved: boolean;
  /** ISO 8601. */
  readonly updatedAt: string | null;
  /** When the first steps were done or skipped. */
  readonly completedAt: string | null;
}
