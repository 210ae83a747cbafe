import { failureText } from '../../services/failure-text';

/** Why the AI gave nothing, in words for the user. */
export function aiFailureText(failure: unknown, fallback: string): string {
  const text = failureText(failure, fallback);
  return /^IPC call to .*timed out/is.test(text)
    ? 'The AI stopped responding. Try again, or choose a faster model in the agent selector.'
    : text;
}
