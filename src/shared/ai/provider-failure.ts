import { parseRetryAfterMs } from '#shared/ai/failure-class';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';

/**
 * The texts of failed calls to an AI provider. `failure-class.ts` tells from these texts alone what
 * to do next, so change the two together.
 */

const BODY_LIMIT = 300;
const CAUSE_LIMIT = 5;

/** What an answer tells when its status is not 2xx. */
export function describeProviderError(
  name: string,
  answer: { readonly status: number; readonly body: string; readonly retryAfter?: string | null },
): string {
  const { body: text, status } = answer;
  // The wait stands at the end of long answers, which is cut off below.
  const told = status === 429 && text.length > BODY_LIMIT ? parseRetryAfterMs(text) : null;
  const seconds = answer.retryAfter || (told === null ? null : Math.ceil(told / 1000));
  const wait = seconds ? ` (retry-after: ${seconds}s)` : '';
  const body = withoutSecrets(text.slice(0, BODY_LIMIT));
  return `${name} error ${status}: ${body}${wait}`;
}

/**
 * Finds the failure that a provider reports inside an answer that began well, or null. Some
 * providers send a text, some an object with a code or a type.
 */
export function describeReportedError(name: string, answer: unknown): string | null {
  const { error }: { error?: unknown } = Object(answer);
  if (!error) return null;
  const { code, type, message }: Record<'code' | 'type' | 'message', unknown> = Object(error);
  const label = code ?? type;
  const text = typeof error === 'string' ? error : String(message ?? JSON.stringify(error));
  const told = `${label == null ? '' : ` ${String(label)}`}: ${text}`;
  return `${name} error${withoutSecrets(told.slice(0, BODY_LIMIT))}`;
}

/** The model wrote as much as it could, and what it wrote is of no use without its end. */
export function describeCutAnswer(name: string): string {
  return `${name} reached its length limit before its answer was complete. Ask for less at once, or choose a model that writes longer answers.`;
}

export function describeRefusal(name: string, reason: string): string {
  const told = reason && ` (${withoutSecrets(reason.slice(0, BODY_LIMIT))})`;
  return `${name} refused to answer this request${told}. Word it differently, or choose another Agent.`;
}

/** The answer stopped without the mark that ends it. */
export function describeBrokenAnswer(name: string): string {
  return `${name} broke off in the middle of its answer.`;
}

export function describeMissingModel(providerName: string): string {
  return `${providerName} has no verified model configured. Test or refresh this provider, then choose a working model.`;
}

/** An error with what caused it, in one line. */
export function describeFetchError(error: unknown): string {
  if (!(error instanceof Error)) return withoutSecrets(String(error));
  const parts = [error.message];
  let { cause } = error;
  for (let depth = 0; depth < CAUSE_LIMIT && cause != null; depth++) {
    if (!(cause instanceof Error)) {
      parts.push(String(cause));
      break;
    }
    const code = 'code' in cause && cause.code ? `(${String(cause.code)})` : '';
    parts.push(`${cause.message} ${code}`.trim());
    cause = cause.cause;
  }
  const told = parts.filter(Boolean).filter((part, index, all) => part !== all[index - 1]);
  return told.map(withoutSecrets).join(': ');
}

const HINTS: readonly (readonly [marks: RegExp, hint: string])[] = [
  [
    /enotfound|eai_again|getaddrinfo/i,
    "DNS could not resolve this host; check this machine's network connection",
  ],
  [
    /econnrefused/i,
    'the host refused the connection; check the port and that the service is running',
  ],
  [
    /etimedout|timed out|due to timeout|econnreset|enetunreach|ehostunreach|socket hang up/i,
    'the host did not respond; check connectivity, VPN, or firewall (some networks block AI provider endpoints)',
  ],
  [/^terminated/, 'the host broke off its answer before the end'],
];

/** What kept a request from its answer, or an answer from its end. */
export function describeProviderNetworkFailure(url: string, failure: unknown): string {
  const text = describeFetchError(failure);
  const host = URL.parse(url)?.host;
  const place = host ? `${text} [${host}]` : text;
  if (/abort/i.test(text) && !/due to timeout/i.test(text)) return place;
  const hint = HINTS.find(([marks]) => marks.test(text))?.[1];
  return hint ? `${place} — ${hint}` : place;
}

/** The query of an address, which may hold the key of the provider. */
const QUERY = /\?[\w.~%-]+=[^\s"<>]*/g;

function withoutSecrets(text: string): string {
  return redactSensitiveData(text.replace(QUERY, ''));
}
