import { STEP_TYPES } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';

const SENTENCES = new Map<unknown, string>(
  STEP_TYPES.flatMap((type) => {
    const { capability } = STEPS[type];
    return capability ? [[type, capability]] : [];
  }),
);

/** What the steps in a package can do to the user, wherever they stand in it. Each is said once. */
export function capabilitiesIn(value: unknown): string[] {
  const found = new Set<string>();
  const queue = [value];
  for (const one of queue) {
    if (typeof one !== 'object' || one === null) continue;
    const capability = 'type' in one && !Array.isArray(one) && SENTENCES.get(one.type);
    if (capability) found.add(capability);
    for (const member of Object.values(one)) queue.push(member);
  }
  return [...found].toSorted();
}
