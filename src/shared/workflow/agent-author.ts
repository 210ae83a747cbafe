/** The author of commits that workflow steps make, unless the step names another. */
export const AGENT_AUTHOR = { name: 'Orvane Agent', email: 'agent@orvane.invalid' } as const;
