import { standIn } from '../standin';

export const vibeAgenticService = standIn('Chat coding', (missing) => ({
  run: (..._request: unknown[]) => missing(),
}));

export const { cancelVibeSession } = standIn('Chat coding', () => ({
  cancelVibeSession(_taskId: string): void {},
}));
