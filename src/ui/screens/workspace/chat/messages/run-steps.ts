import type { TaskRefineEvent } from '#shared/records/chat-coding';

import type { IconName } from '../../../../kit/icon/icons';

type Events = readonly TaskRefineEvent[];

const ICONS: Readonly<Record<string, IconName>> = {
  thought: 'message',
  tool: 'search',
  edit: 'edit',
  command: 'terminal',
  verification: 'check-square',
  model: 'providers',
  warning: 'warning',
  error: 'alert',
  success: 'check-circle',
};

/** Plainer words for what the log says, by how its title begins. */
const TITLES: readonly (readonly [begins: RegExp, title: string])[] = [
  [/^Listing files$/, 'Listed'],
  [/^Reading file$/, 'Read'],
  [/^Searching project$/, 'Searched for'],
  [/^Running command$/, 'Running'],
  [/^Command \[exit 0\]$/, 'Ran'],
  [/^Command \[exit (\S+)\]$/, 'Ran, with exit code $1'],
  [/^Turn (\d+)(?:\/\d+)?: asking.*$/, 'Step $1'],
  [/^Finished after (\d+) step\(s\)$/, 'Finished after $1 steps'],
];

/** News of the agent that concern the user. All other states are those of its machinery. */
const TELLING = /^(?:Waiting for|You answered|Approved|Command allowed|Still working|The agent is)/;

/** What follows can be undone: its detail names the commit. */
const SNAPSHOT = 'Workspace snapshot created.';

export const snapshotOf = (events: Events = []): string | undefined =>
  /^Git commit ([0-9a-f]+)/.exec(events.find(({ title }) => title === SNAPSHOT)?.detail ?? '')?.[1];

export const iconOf = ({ kind }: TaskRefineEvent): IconName | undefined => ICONS[kind];

export function titleOf({ title }: TaskRefineEvent): string {
  const [begins, plain = ''] = TITLES.find(([pattern]) => pattern.test(title)) ?? [];
  return begins ? title.replace(begins, plain) : title;
}

export const hasFailed = ({ kind, title }: TaskRefineEvent): boolean =>
  kind === 'error' || (kind === 'command' && /\[exit (?!0\])/.test(title));

/**
 * What the agent did, without how it talked to its model: of a short run with eight steps, the whole
 * log has fifty entries.
 */
export function mainSteps(events: Events): Events {
  return events.filter((event, index) => {
    const { kind, title, detail } = event;
    if (kind === 'model') return false;
    if (kind === 'status') return TELLING.test(title);
    // The answer stands below, and so does the way back.
    if (kind === 'success' || title === SNAPSHOT) return false;
    const isStart = kind === 'command' && title === 'Running command';
    return !isStart || !hasOutcome(events, index, detail);
  });
}

/** The outcome follows at once, but for a note or two. */
function hasOutcome(events: Events, start: number, command: string | null): boolean {
  return events
    .slice(start + 1, start + 4)
    .some(({ title, detail }) => title.startsWith('Command [exit') && detail === command);
}
