/*
 * Declares the onboarding commands and the shape of their input and answers. Each of them answers
 * with a full `OnboardingState`, so a caller can take the answer as its new state without asking
 * for `status` again.
 */
import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import { ROLES, type OnboardingState } from '#shared/records/onboarding';

export const events = eventGroup({});

/** First-run onboarding. */
export const commands = commandGroup('onboarding', {
  status: {},
  saveRole: {},
  complete: {},
  skip: {},
  reset: {},
});

const onboardingRoleSchema = () => z.enum(ROLES);

/**
 * `complete` needs the role even if `saveRole` ran before, and `installSampleData` has no default.
 */
export const contracts = () => ({
  status: answers<OnboardingState>(),
  saveRole: takes(() => z.object({ role: onboardingRoleSchema() })).answers<OnboardingState>(),
  /** Adds the sample documents first, when they are wanted. */
  complete: takes(() =>
    z.object({
      role: onboardingRoleSchema(),
      installSampleData: z.boolean(),
      downloadDefaultModelApproved: z.boolean().optional(),
    }),
  ).answers<OnboardingState>(),
  skip: answers<OnboardingState>(),
  /** Begins anew; for development only. */
  reset: answers<OnboardingState>(),
});
