import { inspect, styleText } from 'node:util';

import { LOG_LEVELS, type LogEntry, type LogLevel } from '#shared/log-entry';

import { logBuffer } from './log-buffer';
import { LogFile } from './log-file';
import { getAppPaths } from './paths';
import { terminal } from './terminal';

type Details = Readonly<Record<string, unknown>>;

/** Logs a sentence with its details. Of an error among them the log keeps the message. */
type Log = (message: string, details?: Details) => void;
export type Logger = Readonly<Record<LogLevel, Log>>;

const COLORS = { error: 'red', warn: 'yellow', info: 'green' } as const;

let file: LogFile | undefined;
let closed = false;

/** Opens the log. The first message does the same. */
export function initLogger(): void {
  file ??= new LogFile(getAppPaths().logs);
}

/** The logger of one part of the application. Creating it does no work. */
export function createLogger(component: string): Logger {
  const at =
    (level: LogLevel): Log =>
    (message, details) =>
      write(level, component, message, details);
  return {
    error: at('error'),
    warn: at('warn'),
    info: at('info'),
    debug: at('debug'),
    trace: at('trace'),
  };
}

/**
 * Closes the log for good and resolves when everything is written, or after the time limit. Later
 * warnings and errors go to the terminal, other messages nowhere.
 */
export async function flushLogger(limitMs = 500): Promise<void> {
  if (!file || closed) return;
  closed = true;
  const { promise: timeIsUp, resolve } = Promise.withResolvers<void>();
  const timer = setTimeout(resolve, Math.max(0, limitMs));
  await Promise.race([file.flush(), timeIsUp]);
  clearTimeout(timer);
}

function write(level: LogLevel, component: string, message: string, details?: Details): void {
  if (closed) {
    if (LOG_LEVELS[level] <= LOG_LEVELS.warn) terminal.warn(`[${component}] ${message}`);
    return;
  }
  initLogger();
  const line = serialise(
    { timestamp: new Date().toISOString(), level, message, component },
    details,
  );
  file?.append(line);
  // Read back, so that the screens show exactly what the file holds.
  const entry: LogEntry = JSON.parse(line);
  logBuffer.push(entry);
  echo(entry);
}

/** One line of JSON. Nothing that somebody logs may fail them, not even details that have no JSON. */
function serialise(entry: LogEntry, details: Details | undefined): string {
  if (!details) return JSON.stringify(entry);
  const meta = Object.entries(details).map(([name, value]) => [
    name,
    value instanceof Error ? value.message : value,
  ]);
  try {
    return JSON.stringify({ ...entry, meta: Object.fromEntries(meta) });
  } catch {
    return JSON.stringify({ ...entry, meta: { details: inspect(details) } });
  }
}

function echo({ level, message, ...rest }: LogEntry): void {
  if (level === 'debug' || level === 'trace' || process.env['ORVANE_LOG_SILENT'] === '1') return;
  terminal[level](`${styleText(COLORS[level], level)}: ${message} ${JSON.stringify(rest)}`);
}
