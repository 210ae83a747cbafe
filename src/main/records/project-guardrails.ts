import { standIn } from '../standin';

export const { withProjectGuardrails, projectContextSection } = standIn('Project rules', () => ({
  /** The prompt with the rules of the project, and of those above it, behind it. */
  withProjectGuardrails: (prompt: string, _projectId: string | null): string => prompt,
  /** What an agent should know of the project, as Markdown. Empty when there is no such project. */
  projectContextSection: (_projectId: string | null): string => '',
}));
