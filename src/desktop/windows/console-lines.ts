import type { Session } from '../browser/debugging-pipe';
import type { ConsoleLine } from '../desktop';

const LEVELS: Readonly<Record<string, ConsoleLine['level']>> = {
  assert: 'error',
  debug: 'debug',
  error: 'error',
  verbose: 'debug',
  warning: 'warning',
};

/** Reports what a page writes to its console, its uncaught errors, and what the browser says of it. */
export function followConsole(session: Session, report: (line: ConsoleLine) => void): void {
  session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const [caller] = stackTrace?.callFrames ?? [];
    report({
      level: LEVELS[type] ?? 'info',
      message: args.map(({ value, description }) => description ?? String(value)).join(' '),
      source: caller?.url ?? '',
      line: (caller?.lineNumber ?? -1) + 1,
    });
  });
  session.on(
    'Runtime.exceptionThrown',
    ({ exceptionDetails: { text, exception, url, lineNumber } }) =>
      report({
        level: 'error',
        message: exception?.description ?? text,
        source: url ?? '',
        line: lineNumber + 1,
      }),
  );
  session.on('Log.entryAdded', ({ entry: { level, text, url, lineNumber } }) =>
    report({
      level: LEVELS[level] ?? 'info',
      message: text,
      source: url ?? '',
      line: (lineNumber ?? -1) + 1,
    }),
  );
  session.tell('Runtime.enable', {});
  session.tell('Log.enable', {});
}
