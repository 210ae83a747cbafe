/*
 * Holds the ready-made teams for the swarm step and turns them into presets that its form can
 * offer. A team is written down briefly, as texts, roles and two optional marks, and the mapping
 * at the end derives the full set of swarm inputs from it. Those inputs have to pass the checks of
 * the swarm step, so its limits on names, instructions and counts hold for the teams as well.
 */
import type { StepPreset } from '#shared/steps/step-editor';

/**
 * Within one team the names must differ by more than case, and neither part may be empty.
 */
type Role = readonly [name: string, instructions: string];

interface Team extends Pick<StepPreset, 'id' | 'label' | 'description'> {
  /** Each works on what the one before has done, instead of all at once. */
  readonly handsOn?: true;
  /** The text of the last one is the answer, as it stands. */
  readonly endsWithLast?: true;
  /**
   * The order matters for a team that hands on its work, as the last role then gives the final
   * text. Since maxConcurrency is set to the number of roles and the swarm step allows 1 to 6, a
   * team should have two to six roles.
   */
  readonly roles: readonly Role[];
}

/** Teams that have proved themselves. The task is what started the run until the user writes one. */
const teams: readonly Team[] = [
  {
    id: 'research-and-review',
    label: 'Research and review',
    description: 'Gathers the facts, looks for what is wrong with them, and weighs the options.',
    roles: [
      ['Researcher', 'Gather the facts, limits and open questions. Say how sure each fact is.'],
      ['Critic', 'Look for mistakes, gaps and risks. Say what would change the answer.'],
      ['Advisor', 'Compare the options and recommend one. Give the reasons in plain words.'],
    ],
  },
  {
    id: 'write-and-edit',
    label: 'Write and edit',
    description: 'From notes to a finished text: outline, draft, final edit.',
    handsOn: true,
    endsWithLast: true,
    roles: [
      ['Planner', 'Name the readers and what they need. Write an outline with the main points.'],
      ['Writer', 'Write the full text along the outline, in a clear and friendly tone.'],
      ['Editor', 'Shorten, correct and smooth the text. Give back the finished version only.'],
    ],
  },
  {
    id: 'decision-board',
    label: 'Decision board',
    description: 'Looks at a decision from the side of customers, money and risk.',
    roles: [
      ['Customer view', 'Say what the decision means for customers, good and bad.'],
      ['Finance view', 'Estimate costs, gains and what they depend on. Mark every guess.'],
      ['Risk view', 'Name what can go wrong, how likely it is, and how to prevent it.'],
    ],
  },
  {
    id: 'code-review',
    label: 'Code review',
    description: 'Checks a change for mistakes, security and ease of reading.',
    roles: [
      ['Correctness', 'Find mistakes and forgotten cases. Show an example that fails for each.'],
      ['Security', 'Find ways to misuse the change, and what data it could reveal.'],
      ['Readability', 'Name what the next reader will not understand, and a simpler way.'],
    ],
  },
];

/**
 * The roles are stored as a JSON list, so the text starts with a square bracket and is checked as
 * JSON, not as lines. "Write and edit" sets both marks and becomes sequential with synthesize
 * 'last'; "Decision board" sets neither and becomes parallel with 'true'. Its three roles give a
 * maxConcurrency of '3', a string like the other inputs.
 */
export const swarmTeams: readonly StepPreset[] = teams.map(
  ({ id, label, description, handsOn, endsWithLast, roles }) => ({
    id,
    label,
    description,
    descriptionTemplate: description,
    inputs: {
      agents: JSON.stringify(roles.map(([name, instructions]) => ({ name, instructions }))),
      mode: handsOn ? 'sequential' : 'parallel',
      maxConcurrency: String(roles.length),
      synthesize: endsWithLast ? 'last' : 'true',
      continueOnAgentFailure: 'true',
      approvalMode: 'none',
      includeContext: 'no',
    },
  }),
);
