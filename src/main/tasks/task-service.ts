import { standIn } from '../standin';

interface Task {
  readonly id: string;
  readonly name: string;
  readonly workspaceRoot: string | null;
}

export const taskService = standIn('Opening a folder as a workspace', (missing) => ({
  get: (_id: string): Task | undefined => undefined,
  openProjectCode: (_folder: string): Task => missing(),
}));
