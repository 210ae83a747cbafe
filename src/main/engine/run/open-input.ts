import type { Task } from '#shared/records/task';
import { isRecord } from '#shared/workflow/json-value';

import { openText } from '../../database/repos/sealed-text';

/** What `sealText` makes, and no text that a person begins with that word. */
const SEALED = /^sealed:[\w+/=]{38,}$/;

/**
 * The input of a task with the passwords open that were entered in the form of an app. Only steps may
 * see it, and `entered` is to be hidden in all that they tell. Other senders seal nothing: whatever
 * looks sealed in what they sent stays as it is.
 */
export function openInput({ id, source, input }: Task): {
  readonly input: Task['input'];
  readonly entered: ReadonlySet<string>;
} {
  const entered = new Set<string>();
  if (source !== 'app' || !input) return { input, entered };
  return { input: openMembers(input), entered };

  function open(value: unknown): unknown {
    if (typeof value === 'string') return SEALED.test(value) ? openSecret(value) : value;
    if (Array.isArray(value)) return value.map(open);
    return isRecord(value) ? openMembers(value) : value;
  }

  function openMembers(record: object): Record<string, unknown> {
    return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, open(value)]));
  }

  function openSecret(sealed: string): string {
    const secret = openText(sealed, id);
    if (secret === null) {
      throw new Error(
        'A password that was entered for this run can no longer be read. Fill in the app again.',
      );
    }
    entered.add(secret);
    return secret;
  }
}
