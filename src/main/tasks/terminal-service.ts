import { standIn } from '../standin';

export const terminalService = standIn('The terminal', (missing) => {
  const later = (..._request: unknown[]): never => missing();
  return {
    count: (): number => 0,
    create: later,
    write: later,
    resize: later,
    kill: later,
    disposeAll(): void {},
  };
});
