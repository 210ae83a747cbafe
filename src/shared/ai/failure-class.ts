/**
 * What the text of a failed call to an AI provider means. It holds the words of `provider-failure.ts`,
 * of the worker pool, and of providers in many versions.
 */

const PERMANENT =
  /reduce the length|context[_ ]?length|max(?:imum)? context|too many tokens|message.*too (?:long|large)|cost governance blocked this ai call|invalid_request_error|model .* not found|404:.*model|model.*(?:no longer available|deprecated|retired|decommissioned)|\berror 4(?:0[0134]|22):|reached its length limit|refused to answer|has an incomplete custom protocol|may not target|has moved to|invalid url/i;

/** Repeating the call can never help. */
export function isPermanentProviderError(message: string): boolean {
  return PERMANENT.test(inOneLine(message));
}

const NO_CREDIT =
  /insufficient[ _-]?(?:quota|credit|balance|funds)|\berror 402\b|credit balance is too low|out of credits/i;

/** The account has no money left: waiting won't help. A text that names a wait means a rate limit. */
export const isNoCreditError = (message: string): boolean =>
  NO_CREDIT.test(inOneLine(message)) && parseRetryAfterMs(message) === null;

/** The service does not let this key in. Others refuse a request, too: proxies, and whole countries. */
export const isKeyRefusal = (message: string): boolean =>
  /\b(?:error|responded|status) 401\b|unauthori[sz]ed|\bapi[ _-]?key\b|\b403\b.*\bkey\b/i.test(
    inOneLine(message),
  ) && !/\berror (?:429|5\d\d)\b/i.test(message);

/** The model wrote as much as it could, and that was not enough. It may answer a smaller request. */
export const isCutAnswerError = (message: string): boolean =>
  message.includes('reached its length limit');

/** The model cannot read so much at once. */
export const isRequestTooLong = (message: string): boolean =>
  /context.?(?:length|window)|too many tokens|too (?:long|large)|reduce the length/i.test(message);

/** Stands for the model's name in the patterns below. */
const NAME = '\u0001';

/** What providers write when they do not have a model, or not any more. Quotes are left out. */
const MODEL_GONE = new RegExp(
  [
    `${NAME}(?::\\S+)? (?:is |was )?not found\\b`,
    `${NAME} (?:does not|doesn't) exist\\b`,
    `${NAME} (?:is|has been) (?:deprecated|retired|decommissioned|removed|shut down)\\b`,
    `${NAME} is no longer (?:available|supported)\\b`,
    `${NAME} is not a valid model\\b`,
    `\\b(?:unknown|invalid) model(?: name)?:? ${NAME}`,
    `\\bnot_found_error\\b.*\\bmodel: ${NAME}`,
    '\\bmodel not exist\\b',
  ].join('|'),
  'i',
);

/**
 * Whether the provider itself says that it does not have the model. Errors about anything else may
 * name the model as well, so only its name with these words right beside it counts.
 */
export function saysModelIsGone(message: string, model: string): boolean {
  const [told, status = '404'] = /\berror(?: (\d{3}):|\b)/.exec(message) ?? [];
  if (!told || !['400', '404', '410'].includes(status)) return false;
  const text = inOneLine(message)
    .replace(/["'`\\]/g, '')
    .replaceAll(model, NAME);
  return MODEL_GONE.test(text);
}

const UNREACHABLE_CODE =
  /\b(?:ENOTFOUND|ECONNREFUSED|ECONNRESET|ETIMEDOUT|EAI_AGAIN|EHOSTUNREACH|ENETUNREACH)\b/;

/** No model of this provider can answer now. */
export function isHostUnreachableError(message: string): boolean {
  const text = inOneLine(message);
  return UNREACHABLE_CODE.test(text) || /getaddrinfo|fetch failed|did not respond/i.test(text);
}

/** The model never said anything within its time. */
export function isWorkerTimeoutError(message: string): boolean {
  return /\bcall "[^"]*" timed out after/i.test(inOneLine(message));
}

export function isConnectivityError(message: string): boolean {
  return (
    isHostUnreachableError(message) ||
    /process has terminated|model runner has unexpectedly stopped/i.test(inOneLine(message))
  );
}

const RATE_LIMIT =
  /\b(?:error|http|status\s*[:=]?)\s*429\b|too many requests|\b(?:resource_exhausted|quota[ _-]?exceeded|rate[ _-]?limit[ _-]?(?:exceeded|reached))\b/i;
const RATE_LIMIT_WAIT = /retry-after|try again in|please try again|quota|exceeded|reached|reset/i;

export function isRateLimitError(message: string): boolean {
  const text = inOneLine(message);
  return RATE_LIMIT.test(text) || (/rate.?limit/i.test(text) && RATE_LIMIT_WAIT.test(text));
}

const SECONDS = [
  /retry-after:\s*(\d+(?:\.\d+)?)s/i,
  /retry[-\s]?after[:\s]+(\d+(?:\.\d+)?)\s*s/i,
  /retry in\s*(\d+(?:\.\d+)?)\s*s/i,
  /"retryDelay":\s*"(\d+(?:\.\d+)?)s"/,
];
const MILLISECONDS = /in\s*(\d+(?:\.\d+)?)\s*ms/i;
const CLOCK = /try again in\s*(?:(\d+)h)?\s*(?:(\d+)m(?!s))?\s*(\d+(?:\.\d+)?)?\s*s/i;

/** How long the provider wants to be left alone, in milliseconds, or null when it names no time. */
export function parseRetryAfterMs(message: string): number | null {
  for (const pattern of SECONDS) {
    const seconds = pattern.exec(message)?.[1];
    if (seconds) return Math.round(Number(seconds) * 1000);
  }
  const milliseconds = MILLISECONDS.exec(message)?.[1];
  if (milliseconds) return Math.round(Number(milliseconds));
  const [, ...parts] = CLOCK.exec(message) ?? [];
  if (!parts.some(Boolean)) return null;
  const [hours = 0, minutes = 0, seconds = 0] = parts.map((part) => Number(part ?? 0));
  return Math.round((hours * 3600 + minutes * 60 + seconds) * 1000);
}

function inOneLine(message: string): string {
  return message.replace(/\s+/g, ' ');
}
