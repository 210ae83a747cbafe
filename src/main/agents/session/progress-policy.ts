/** What the caller wants of a session. */
export interface AgenticCodingOptions {
  /** With "implementation" the agent has to change something. */
  readonly intent?: string;
  readonly requireImplementationOutput?: boolean;
}

/** Each field is the number of turns without a change after which it happens. */
interface Patience {
  readonly guidanceAfter: number;
  readonly constrainAfter: number;
  readonly recoverAfter: number;
  /** The most tokens without progress, and how many history budgets they are at most. */
  readonly tokenCap: number;
  readonly budgets: number;
}

const PATIENCE = {
  localized: {
    guidanceAfter: 4,
    constrainAfter: 6,
    recoverAfter: 10,
    tokenCap: 48_000,
    budgets: 3,
  },
  standard: {
    guidanceAfter: 7,
    constrainAfter: 10,
    recoverAfter: 15,
    tokenCap: 96_000,
    budgets: 3,
  },
  complex: {
    guidanceAfter: 9,
    constrainAfter: 13,
    recoverAfter: 18,
    tokenCap: 160_000,
    budgets: 5,
  },
} as const satisfies Record<string, Patience>;

const MIN_TOKEN_BUDGET = 12_000;
const MAX_REQUEST_TARGETS = 8;
const LOCALIZED_GOAL_CHARS = 500;

/** How long an agent may look around before it has to get on, by what it was asked for. */
export interface ProgressPolicy extends Pick<
  Patience,
  'guidanceAfter' | 'constrainAfter' | 'recoverAfter'
> {
  readonly implementationRequired: boolean;
  readonly complexity: keyof typeof PATIENCE;
  readonly noProgressTokenBudget: number;
  /** The files that the request names. */
  readonly requestTargets: readonly string[];
}

export function agentProgressPolicy(
  goal: string,
  { intent, requireImplementationOutput }: AgenticCodingOptions,
  historyBudgetTokens: number,
): ProgressPolicy {
  const requestTargets = filesNamedIn(goal);
  const isLocalized = requestTargets.length > 0 && goal.length < LOCALIZED_GOAL_CHARS;
  const complexity = WIDE_SCOPE.test(goal) ? 'complex' : isLocalized ? 'localized' : 'standard';
  const { tokenCap, budgets, ...thresholds } = PATIENCE[complexity];
  const noProgressTokenBudget = Math.max(
    MIN_TOKEN_BUDGET,
    Math.min(tokenCap, Math.floor(historyBudgetTokens * budgets)),
  );
  return {
    implementationRequired: intent === 'implementation' || requireImplementationOutput === true,
    complexity,
    ...thresholds,
    noProgressTokenBudget,
    requestTargets,
  };
}

/** A name with an extension, between blanks, quotes or the like. */
const FILE_NAME = /(?:^|[\s`"'(])([\w@./\\-]+\.[a-z][\w-]{0,12})(?:[\s`"'),:]|$)/gim;

function filesNamedIn(goal: string): string[] {
  const names = [...goal.matchAll(FILE_NAME)].map(([, name = '']) => name.replaceAll('\\', '/'));
  return [...new Set(names)].slice(0, MAX_REQUEST_TARGETS);
}

const WIDE_SCOPE = new RegExp(
  String.raw`\b(?:${[
    'migration',
    'architecture',
    'cross[- ]cutting',
    'across (?:the )?(?:project|repository|repo|modules|codebase|service)',
    'multi[- ]module',
    'large refactor',
    'repository[- ](?:wide|local)',
    'whole (?:project|repository|repo|codebase)',
    'entire (?:project|repository|repo|codebase|service)',
    'every (?:file|module|service|package)',
    'all (?:files|modules|services|packages)',
    'standardi[sz]e',
    'reformat',
  ].join('|')})\b`,
  'i',
);
