import { standIn } from '../standin';

interface PreviewRun {
  readonly status: string;
}

export const runService = standIn('The app preview', () => ({
  list: (): PreviewRun[] => [],
  disposeAll(): void {},
}));
