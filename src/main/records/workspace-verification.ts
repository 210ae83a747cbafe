import { standIn } from '../standin';

export const { verifiedWorkspaceSnapshot, markWorkspaceChangedSince } = standIn(
  'The verification of projects',
  () => ({
    /** What a verified project's folder holds, or null when there is nothing to keep current. */
    verifiedWorkspaceSnapshot: async (_workspaceRoot: string): Promise<string | null> => null,
    /** Takes the project's verification back when its folder differs from the snapshot. */
    async markWorkspaceChangedSince(
      _workspaceRoot: string,
      _snapshot: string | null,
    ): Promise<void> {},
  }),
);
