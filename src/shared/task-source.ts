/** What starts tasks by itself. */
const TRIGGERS = ['scheduler', 'webhook', 'email'] as const;
type TaskTrigger = (typeof TRIGGERS)[number];

/** What started a task, as its record says it. */
export type TaskSource =
  | 'user'
  | 'assistant'
  | 'app'
  | 'mcp'
  /** The task only holds a folder open for a workspace window. */
  | 'project'
  | `${TaskTrigger}:${string}`;

/** `which` is the id of a schedule, or the provider of a webhook or a mailbox. */
export const triggerSource = (trigger: TaskTrigger, which: string): TaskSource =>
  `${trigger}:${which}`;

/** The trigger that started a task, if one did. */
export function triggerOf(
  source: TaskSource | null,
): { readonly trigger: TaskTrigger; readonly which: string } | undefined {
  const trigger = TRIGGERS.find((each) => source?.startsWith(`${each}:`));
  return trigger && { trigger, which: source?.slice(trigger.length + 1) ?? '' };
}
