import { standIn } from '../standin';

export const terminalService = standIn('The terminal', () => ({
  count: (): number => 0,
  disposeAll(): void {},
}));
