/**
 * What the text of a failed call to an AI provider means. It holds the words of `provider-failure.ts`,
 * of the worker pool, and of providers in many versions.
 */

const PERMANENT =
  /reduce the length|context[_ ]?length|max(?:imum)? context|too many tokens|message.*too (?:long|large)|cost governance blocked this ai call|invalid_request_error|model .* not found|404:.*model|model.*(?:no longer available|deprecated|retired|decommissioned)|\berror 4(?:0[0134]|22):|reached its length limit|refused to answer|may not target|has moved to|invalid url/i;

/** Repeating the call can never help. */
export function isPermanentProviderError(message: string): boolean {
  return PERMANENT.test(inOneLine(message));
}

/** The model wrote as much as it could, and that was not enough. It may answer a smaller request. */
export const isCutAnswerError = (message: string): boolean =>
  message.includes('reached its length limit');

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
  /\b(?:error|http|status\s*[:=]?)\s*429\b|too many requests|\b(?:resource_exhausted|quota[ _-]?exceeded|insufficient[ _-]?quota|rate[ _-]?limit[ _-]?(?:exceeded|reached))\b/i;
const RATE_LIMIT_WAIT = /retry-after|try again in|please try again|quota|exceeded|reached|reset/i;

export function isRateLimitError(message: string): boolean {
  const text = inOneLine(message);
  return RATE_LIMIT.test(text) || (/rate.?limit/i.test(text) && RATE_LIMIT_WAIT.test(text));
}

const SECONDS = [/retry-after:\s*(\d+(?:\.\d+)?)s/i, /retry[-\s]?after[:\s]+(\d+(?:\.\d+)?)\s*s/i];
const MILLISECONDS = /in\s*(\d+(?:\.\d+)?)\s*ms/i;
const MINUTES_AND_SECONDS = /try again in\s*(?:(\d+)m(?!s))?\s*(\d+(?:\.\d+)?)?\s*s/i;

/** How long the provider wants to be left alone, in milliseconds, or null when it names no time. */
export function parseRetryAfterMs(message: string): number | null {
  for (const pattern of SECONDS) {
    const seconds = pattern.exec(message)?.[1];
    if (seconds) return Math.round(Number(seconds) * 1000);
  }
  const milliseconds = MILLISECONDS.exec(message)?.[1];
  if (milliseconds) return Math.round(Number(milliseconds));
  const [, minutes, seconds] = MINUTES_AND_SECONDS.exec(message) ?? [];
  if (!minutes && !seconds) return null;
  return Math.round((Number(minutes ?? 0) * 60 + Number(seconds ?? 0)) * 1000);
}

function inOneLine(message: string): string {
  return message.replace(/\s+/g, ' ');
}
