/** What a quit would stop. */
export interface QuitActivity {
  readonly agentRuns: number;
  /** Chats and refinements in which an agent is at work. Unlike runs, they do not resume. */
  readonly agentChats: number;
  readonly projectBuilds: number;
  readonly previews: number;
  readonly terminals: number;
}

/** The question that the main window shows, or the system's message box in its place. */
export interface QuitPromptRequest {
  readonly id: string;
  readonly title: string;
  readonly message: string;
  /** One line for each kind of running work, when there are several. */
  readonly activity: readonly string[];
  readonly confirmText: string;
  readonly cancelText: string;
}

export interface QuitAnswer {
  readonly quit: boolean;
  readonly dontAskAgain: boolean;
}

const LINES: readonly {
  kind: keyof QuitActivity;
  one: string;
  several: (count: number) => string;
}[] = [
  {
    kind: 'agentRuns',
    one: '1 agent run is still working',
    several: (count) => `${count} agent runs are still working`,
  },
  {
    kind: 'agentChats',
    one: '1 agent is still working in a chat',
    several: (count) => `${count} agents are still working in chats`,
  },
  {
    kind: 'projectBuilds',
    one: '1 project build is in progress',
    several: (count) => `${count} project builds are in progress`,
  },
  {
    kind: 'previews',
    one: '1 app preview is running',
    several: (count) => `${count} app previews are running`,
  },
  {
    kind: 'terminals',
    one: '1 terminal is open',
    several: (count) => `${count} terminals are open`,
  },
];

const wholeCount = (count: number): number =>
  Number.isFinite(count) && count > 0 ? Math.trunc(count) : 0;

/** One line for each kind of running work. */
export function describeQuitActivity(activity: QuitActivity): string[] {
  return LINES.flatMap(({ kind, one, several }) => {
    const count = wholeCount(activity[kind]);
    if (count === 0) return [];
    return count === 1 ? one : several(count);
  });
}

/** `unsaved` names what was edited and not stored, if anything. */
export function buildQuitPrompt(
  id: string,
  activity: QuitActivity,
  unsaved = '',
): QuitPromptRequest {
  const lines = describeQuitActivity(activity);
  const resumes = wholeCount(activity.agentRuns) + wholeCount(activity.projectBuilds) > 0;
  return {
    id,
    title: 'Quit Orvane?',
    message:
      (unsaved && `${unsaved} has edits that have not been saved. Quitting will discard them. `) +
      whatStops(lines) +
      (resumes ? ' Interrupted runs resume the next time you open Orvane.' : ''),
    activity: lines.length > 1 ? lines : [],
    confirmText: 'Quit',
    cancelText: 'Cancel',
  };
}

/** What to ask before Orvane starts again with the data of somebody else. */
export interface SwitchQuestion {
  readonly title: string;
  readonly message: string;
  readonly confirmText: string;
}

/** `next` is whoever signs in; without it, the account that is `now` open signs out. */
export function buildSwitchQuestion(
  { now, next }: { readonly now: string | undefined; readonly next: string | undefined },
  activity: QuitActivity,
  unsaved = '',
): SwitchQuestion {
  const lines = describeQuitActivity(activity);
  const owner = now ? `What you made as ${now}` : 'What you made as a guest';
  const back = now ? 'sign in again' : 'sign out';
  const paragraphs = [
    `Orvane restarts to open ${next ? 'the work of this account' : "the guest's work"}. ${owner} stays on this computer, and is there again when you ${back}.`,
    unsaved && `${unsaved} has edits that have not been saved. They will be discarded.`,
    lines.length > 0 && ['This will be stopped:', ...lines.map((line) => `• ${line}`)].join('\n'),
  ];
  return {
    title: next ? `Continue as ${next}?` : 'Sign out?',
    message: paragraphs.filter(Boolean).join('\n\n'),
    confirmText: next ? 'Restart and continue' : 'Sign out and restart',
  };
}

function whatStops([first, ...others]: readonly string[]): string {
  if (first === undefined) {
    return 'Orvane will close, and scheduled workflows, backups and connected services stop until you open it again.';
  }
  if (others.length > 0) return 'The work below is still in progress and will be stopped.';
  return `${first} — ${first.startsWith('1 ') ? 'it' : 'they'} will be stopped.`;
}
