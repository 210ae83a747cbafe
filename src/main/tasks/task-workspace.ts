import { standIn } from '../standin';

export const { effectiveWorkspaceDir } = standIn('A task workspace', (missing) => ({
  effectiveWorkspaceDir: (_taskId: string): string => missing(),
}));
