import { standIn } from '../standin';

export const { withProjectGuardrails } = standIn('Project rules', () => ({
  /** The prompt with the rules of the project, and of those above it, behind it. */
  withProjectGuardrails: (prompt: string, _projectId: string | null): string => prompt,
}));
