import { inSingleBlanks } from '#shared/agent/texts';

/** What the agent leaves to the user: to start the application, or something else. */
export type HandOff = 'start' | 'other';

const patterns = (...sources: string[]) => new RegExp(`\\b(?:${sources.join('|')})\\b`, 'i');

/** Sentences that ask the user to do what the agent can do. */
const HANDS_BACK = patterns(
  '(?:the )?(?:user|you)(?: will)? (?:must|should|needs? to|will need to|have to|has to|can now|can)(?: manually)? (?:start|run|launch|serve|boot|execute|install|build|deploy|open a terminal)',
  '(?:start|run|launch|execute|install|build) (?:it |(?:the|this) \\w+ )?(?:(?:application|app|service|server|project|command) )?manually',
  'manually (?:start|run|launch|execute|install|build)',
  '(?:please|kindly) (?:start|run|launch|execute|install)',
  '(?:via|in|from) (?:a|the|your) terminal',
);

const STARTS_APPLICATION = patterns(
  '(?:start|run|launch|serve|boot)\\b[^.]{0,80}\\b(?:app|application|service|server|api|project|site|spring|boot|backend|frontend)',
);
const START_COMMAND =
  /\b(?:spring-boot:run|bootRun|npm (?:run )?(?:start|dev)|runserver|uvicorn|flask run|go run|cargo run|dotnet run|rails s)/i;

const namesCommand = (command: string): RegExp =>
  new RegExp(`(?<![\\w-])${RegExp.escape(command)}(?![\\w-])`);

/**
 * Whether the summary of finished work leaves some of it to the user. What it says about a command that
 * has succeeded is no more than how to do that again.
 */
export function handsWorkBack(
  summary: string,
  succeeded: readonly string[] = [],
): HandOff | undefined {
  const done = succeeded.map((command) => namesCommand(inSingleBlanks(command)));
  const text = inSingleBlanks(summary)
    .split(/(?<=[.!?]) /)
    .filter((sentence) => !done.some((names) => names.test(sentence)))
    .join(' ');
  if (!HANDS_BACK.test(text)) return undefined;
  return STARTS_APPLICATION.test(text) || START_COMMAND.test(text) ? 'start' : 'other';
}

/**
 * Whoever asks how something is done wants to do it, and has to be told. A text that tells others how
 * to do it is work like any other.
 */
export const asksHow = (request: string): boolean =>
  /\bhow (?:do|can|could|should|would) (?:i|we|you|one)\b|(?:^|[.!?]\s+|\b(?:me|us|know|explain|wondering) )how to\b/im.test(
    request,
  );

export const HAND_OFF_CORRECTIONS: Readonly<Record<HandOff, string>> = {
  start:
    'REJECTED: you told the user to start the application themselves, but you can start it. Use run_command with "background": true and the project\'s start command (for example {"action":"run_command","command":"./mvnw spring-boot:run","background":true}, or npm start, python app.py, go run ., dotnet run — whatever this project uses). It keeps running after you finish. Then check it with fetch_url on its http://localhost:<port> address and finish with the URL. Do not ask the user to run it.',
  other:
    'REJECTED: you handed a step back to the user that you can do yourself with run_command (installing dependencies, building, running a command). Do it now, check the result, and finish only when it is done. If something genuinely needs the person (a password, an account, hardware), use ask_user instead of finishing.',
};
