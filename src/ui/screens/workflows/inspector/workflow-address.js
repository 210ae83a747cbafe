/** Leads back from a screen where something was set up that a step needs. */
export const stepsTabOf = (workflow) => `/workflows/${workflow?.id ?? 'new'}/edit?tab=steps`;
