/** Inputs of a task that say how it runs. */
const RUN_SETTINGS: ReadonlySet<string> = new Set(['approvalMode', '_orvane']);

/** What comes from outside becomes parameters of a run, and never changes how it runs. */
export const runParameters = (values: Readonly<Record<string, unknown>>): Record<string, unknown> =>
  Object.fromEntries(Object.entries(values).filter(([key]) => !RUN_SETTINGS.has(key)));
