import type { Session } from '../browser/session';
import type { ConsoleLine } from '../desktop';

const LEVELS: Readonly<Record<string, ConsoleLine['level']>> = {
  assert: 'error',
  debug: 'debug',
  error: 'error',
  verbose: 'debug',
  warning: 'warning',
};

/** Reports what a page writes to its console, its uncaught errors, and what the browser says of it. */
export function followConsole(session: Session, emit: (line: ConsoleLine) => void): void {
  let lastTime = 0;
  /** The browser tells all lines again when the page is reattached: those up to this time are known. */
  let knownTime = 0;

  function report(time: number, line: ConsoleLine): void {
    if (time <= knownTime) return;
    lastTime = time;
    emit(line);
  }

  session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace, timestamp }) => {
    const [caller] = stackTrace?.callFrames ?? [];
    report(timestamp, {
      level: LEVELS[type] ?? 'info',
      message: args.map(({ value, description }) => description ?? String(value)).join(' '),
      source: caller?.url ?? '',
      line: (caller?.lineNumber ?? -1) + 1,
    });
  });
  session.on(
    'Runtime.exceptionThrown',
    ({ exceptionDetails: { text, exception, url, lineNumber }, timestamp }) =>
      report(timestamp, {
        level: 'error',
        message: exception?.description ?? text,
        source: url ?? '',
        line: lineNumber + 1,
      }),
  );
  session.on('Log.entryAdded', ({ entry: { level, text, url, lineNumber, timestamp } }) =>
    report(timestamp, {
      level: LEVELS[level] ?? 'info',
      message: text,
      source: url ?? '',
      line: (lineNumber ?? -1) + 1,
    }),
  );
  session.keep(() => {
    knownTime = lastTime;
    session.tell('Runtime.enable', {});
    session.send('Log.enable', {}).then(
      () => (knownTime = 0),
      () => {},
    );
  });
}
