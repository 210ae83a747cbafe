import type { RecentFolder } from '#shared/records/workspace';

import { standIn } from '../standin';

export const folderService = standIn('The list of recent folders', (missing) => ({
  select: async (): Promise<{ path: string } | null> => missing(),
  recent: (): RecentFolder[] => [],
  forget: (_path: string): RecentFolder[] => [],
  clearRecents: (): RecentFolder[] => [],
}));
