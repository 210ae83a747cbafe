/*
 * Turns the log of a build agent into short, plain stages. A table of patterns maps a title to a
 * phase and a label; the other functions build on it to pick out trouble, drop answered questions
 * and fold the log into a timeline. They keep no state and leave the events they are given
 * unchanged.
 */
import type { TaskRefineEvent } from '#shared/records/chat-coding';

type Phase = 'preparing' | 'building' | 'checking' | 'needs-attention' | 'completed';

/** What the log of an agent means for whoever waits for a build. The first rule that fits counts. */
const PHASES: readonly (readonly [text: RegExp, phase: Phase, label: string])[] = [
  [/^Finished after\b/i, 'completed', 'Finished'],
  [
    /^Reached the\b.*\bstep limit\b/is,
    'needs-attention',
    'Stopped at the step limit — needs a look',
  ],
  [/^Command \[exit (?!0\])-?\d+\]/i, 'needs-attention', 'A check did not pass'],
  [/^Command \[exit 0\]/i, 'checking', 'Check passed'],
  [/^Turn \d+(?:\/\d+)?: asking the model\b/i, 'preparing', 'Planning the next step…'],
  [/^Turn \d+: receiving model response/i, 'building', 'Writing the next change…'],
  [/^Turn \d+ tokens:/i, 'building', 'Working…'],
  [/^Session token usage:/i, 'building', 'Working…'],
  [/^Calling MCP tool ([\w.-]+)/i, 'building', 'Using $1…'],
  [/^Running command\b/i, 'checking', 'Running a check…'],
  [/^Agent shell commands will run\b/i, 'preparing', 'Getting ready…'],
  [/Resuming turn \d+/i, 'preparing', 'Retrying after a hiccup…'],
];

export function phaseOf(text: string): { readonly phase: Phase; readonly label: string } {
  // The patterns carry no g flag, so exec() remembers no position and the shared table gives the
  // same answer on each call.
  for (const [pattern, phase, label] of PHASES) {
    const match = pattern.exec(text);
    // The first group replaces $1: 'Calling MCP tool files.read-all now' gives 'Using
    // files.read-all…'. Rules without a group have no $1 in their label, so the empty fallback
    // changes nothing there.
    if (match) return { phase, label: label.replace('$1', match[1] ?? '') };
  }
  // An unknown title is shown as it is and counts as progress, so a new kind of log line stays
  // visible before it has a rule.
  return { phase: 'building', label: text };
}

/**
 * The title is read as well as the kind, because a failed check arrives as an ordinary command:
 * 'Command [exit 2]' is trouble, 'Command [exit 0]' is not.
 */
export const needsAttention = ({ kind, title }: TaskRefineEvent): boolean =>
  kind === 'error' || kind === 'warning' || phaseOf(title).phase === 'needs-attention';

/** Without questions that are answered: whatever follows one says what came of it. */
export const withoutAnswered = (events: readonly TaskRefineEvent[]): readonly TaskRefineEvent[] =>
  events.filter(
    ({ title }, place) =>
      place === events.length - 1 || !title.endsWith('waiting for your decision'),
  );

export interface TimelineEntry {
  readonly id: string;
  readonly at: string;
  readonly label: string;
  /**
   * The raw title, with the detail of the event behind it if there is one, so the exact wording is
   * still at hand beside the simplified label.
   */
  readonly detail: string;
  readonly tone: 'attention' | 'progress';
}

/** The latest stages of a build, in plain words, with repetitions as one. */
export function buildTimeline(
  events: readonly TaskRefineEvent[],
  limit: number,
): readonly TimelineEntry[] {
  const entries: TimelineEntry[] = [];
  for (const event of events) {
    if (event.kind === 'model' || event.kind === 'thought') continue;
    const { label } = phaseOf(event.title);
    const tone = needsAttention(event) ? 'attention' : 'progress';
    const last = entries.at(-1);
    // Compares with the last entry kept, not the last event, so skipped model and thought events
    // do not split a run. The first of a run stays, with its id and time. Trouble is exempt, as
    // each failure counts.
    if (tone === 'progress' && last?.label === label && last.tone === 'progress') continue;
    const detail = [event.title, event.detail].filter(Boolean).join(' — ');
    entries.push({ id: event.id, at: event.at, label, detail, tone });
  }
  // A limit of 0 would become slice(-0), which returns the whole list, so at least one entry is
  // asked for.
  return entries.slice(-Math.max(1, limit));
}
