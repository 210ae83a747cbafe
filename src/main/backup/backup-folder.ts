/** What is still being written, or being removed, is no backup. */
export const DRAFT = '.draft';

/** The name of a backup's folder. */
export const backupId = (createdAt: string): string => `backup-${createdAt.replace(/[:.]/g, '-')}`;
