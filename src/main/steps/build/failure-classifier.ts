/** What the output of a failed build says about the failure. */

export type FailureCategory =
  | 'Type Error'
  | 'Import Error'
  | 'Dependency Error'
  | 'Configuration Error'
  | 'Compilation Error'
  | 'Runtime Error'
  | 'Unknown Error';

/** The first that occurs in the output counts. */
const CATEGORIES: readonly (readonly [pattern: RegExp, category: FailureCategory])[] = [
  [
    /\bTS\d{3,}\b|type '.*' is not assignable|has no exported member|is not assignable to type/i,
    'Type Error',
  ],
  [
    /cannot find module|module not found|unresolved import|import error|cannot resolve/i,
    'Import Error',
  ],
  [
    /npm err|peer dep|ERESOLVE|package not found|could not resolve dependency|missing dependency/i,
    'Dependency Error',
  ],
  [
    /config error|configuration error|invalid config|tsconfig|eslintrc|angular\.json|missing script/i,
    'Configuration Error',
  ],
  [
    /compilation failed|compilation error|syntaxerror|unexpected token|parse error|build failed/i,
    'Compilation Error',
  ],
  [/referenceerror|typeerror:|nullpointer|undefined is not|cannot read propert/i, 'Runtime Error'],
];

export const classifyFailure = (text: string): FailureCategory =>
  CATEGORIES.find(([pattern]) => pattern.test(text))?.[1] ?? 'Unknown Error';

const SUMMARY_CHARS = 300;
const SUMMARY_WITHOUT_ERROR_CHARS = 200;

/** The line that names the error, or else the beginning. */
export function summariseError(text: string): string {
  const lines = text.split('\n').map((line) => line.trim());
  const named = lines.find((line) => /error|fail|cannot|not found/i.test(line));
  return (named ?? text.slice(0, SUMMARY_WITHOUT_ERROR_CHARS)).slice(0, SUMMARY_CHARS);
}

/** A test compared something, and it was not as expected. */
export const hasFailedAssertion = (text: string): boolean =>
  /\bassert\w*|\bexpected\b|\bto (?:be|equal)\b|--- FAIL|panicked at|✕|✗/i.test(text);

/** A server, a browser or the network was missing, and not the code at fault. */
const ENVIRONMENTAL: readonly RegExp[] = [
  /ERR_EMPTY_RESPONSE|ERR_CONNECTION_REFUSED|ERR_CONNECTION_RESET|ERR_NETWORK|ERR_ADDRESS_UNREACHABLE/i,
  /ECONNREFUSED|ECONNRESET|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|EADDRINUSE|EAI_AGAIN/i,
  /net::ERR_|connection refused|connection reset|connect timed out|failed to connect/i,
  /(?:could not|failed to|unable to) (?:find|launch|connect to|start).*(?:chrome|chromium|browser|webdriver|puppeteer|playwright)/i,
  /no usable sandbox|browserType\.launch|Failed to launch the browser process/i,
  /port \d+ is (?:already )?in use|address already in use/i,
];

export const isEnvironmentalFailure = (text: string): boolean =>
  ENVIRONMENTAL.some((pattern) => pattern.test(text));
