import type { ScheduleTimes } from './schedule-rules';

/** What is wrong with a form, by field. */
export type FieldErrors = Readonly<
  Partial<Record<'name' | 'workflowId' | 'time' | 'timezone' | 'customCron' | 'prompt', string>>
>;

type Texts = Required<Pick<FieldErrors, 'workflowId' | 'timezone' | 'customCron'>>;

/** What a schedule lacks beside its name. Each form has its own words for some of it. */
export function scheduleErrors(
  form: ScheduleTimes & { readonly workflowId: string; readonly prompt: string },
  texts: Texts,
): FieldErrors {
  const { scheduleType, time, timezone, customCron, workflowId, prompt } = form;
  const isTimed = scheduleType === 'DAILY' || scheduleType === 'WEEKLY';
  return {
    ...(!workflowId && { workflowId: texts.workflowId }),
    ...(isTimed && !time && { time: 'Choose a time of day.' }),
    ...(!timezone.trim() && { timezone: texts.timezone }),
    ...(scheduleType === 'CUSTOM' && !customCron.trim() && { customCron: texts.customCron }),
    ...(!prompt.trim() && {
      prompt: 'Describe what the agent should do when this schedule runs.',
    }),
  };
}

/** Takes back what was wrong with the fields that the user changes. */
export function withoutErrorsOf(changes: object, errors: FieldErrors): FieldErrors {
  const changed = new Set(Object.keys(changes));
  // Another frequency has other fields.
  if (changed.has('scheduleType')) changed.add('time').add('customCron');
  return Object.fromEntries(Object.entries(errors).filter(([field]) => !changed.has(field)));
}
