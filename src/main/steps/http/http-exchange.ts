/*
 * Sends the prepared request of an HTTP step and repeats it while the service asks for patience.
 * send loops over #sendOnce, which puts one attempt under the time-out and the size limit, and
 * pauses in #wait between attempts. The counters in send begin anew with each call, while #retries
 * and the allowed origins last as long as the object, so the pages of one step belong to one
 * object. An error status is returned and not thrown, which leaves its meaning to the caller.
 */
import { withinTime } from '#node/within-time';
import { SENSITIVE_NAME } from '#shared/redaction/known-secrets';
import type { WorkflowStep } from '#shared/workflow/definition';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import type { Page } from '../../http/pagination';
import { answerValue, megabytes, readResponseTextCapped } from '../../http/read-response';
import { staysWithConnector } from '../../integrations/runtime/connector-headers';
import { cancellableSleep } from '../../core/cancellable-sleep';
import { secretsOf } from '../../step-kit/templates/render-template';
import { type HttpCall, URL_LABEL } from './http-call';

const HTTP_RESPONSE_MAX_BYTES = 10 * 1024 * 1024;
/**
 * The floor for one attempt: a step with a time-out of 1 second still gets 5.
 */
const HTTP_REQUEST_MIN_MS = 5000;
const DEFAULT_TIMEOUT_SECONDS = 30;
const HTTP_429_MAX_RETRIES = 5;
const HTTP_429_DEFAULT_WAIT_MS = 60_000;
/**
 * Caps a wait given in seconds. A wait given as a date is not cut to it.
 */
const LONGEST_RETRY_AFTER_MS = 3_600_000;
const HTTP_5XX_MAX_RETRIES = 3;
const HTTP_5XX_BACKOFF_MS = 5000;
/** A longer timer would fire at once. The step's time is over long before. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

export interface HttpAnswer extends Page {
  readonly status: number;
  readonly statusText: string;
  readonly headers: Headers;
  readonly text: string;
}

/** The requests of one step. They share its time-out, its retries and what the policy allowed. */
export class HttpExchange {
  readonly #call: HttpCall;
  readonly #context: StepContext;
  readonly #timeoutMs: number;
  readonly #limits;
  /** The answers after which the request is sent again. */
  readonly #unavailable: readonly number[];
  readonly #allowedOrigins = new Set<string>();
  /**
   * Grows across all calls of send and never starts again, unlike the counters that the limits are
   * checked against.
   */
  #retries = 0;

  constructor(call: HttpCall, { timeoutSeconds, inputs }: WorkflowStep, context: StepContext) {
    const { retryOn429, retryOn5xx } = inputs;
    // Accepts the boolean and the text, in any letter case and with spaces around it, since a
    // setting may arrive as either.
    const never5xx = retryOn5xx === false || String(retryOn5xx).trim().toLowerCase() === 'false';
    this.#call = call;
    this.#context = context;
    this.#timeoutMs = Math.max(
      HTTP_REQUEST_MIN_MS,
      (timeoutSeconds ?? DEFAULT_TIMEOUT_SECONDS) * 1000,
    );
    // A gateway that got no answer cannot tell whether the order behind it was taken.
    const mayHaveWorked = ['POST', 'PATCH'].includes(call.method) && retryOn5xx == null;
    // With the option unset, POST and PATCH are repeated after 503 alone. Writing a number such as
    // 2 opts in to 502 and 504 as well. A 500 is in neither list, so it is not sent again.
    this.#unavailable = mayHaveWorked ? [503] : [502, 503, 504];
    this.#limits = {
      429: retryLimit(retryOn429, 3, HTTP_429_MAX_RETRIES),
      '5xx': never5xx ? 0 : retryLimit(retryOn5xx, 2, HTTP_5XX_MAX_RETRIES),
    };
  }

  /** Of all requests together. */
  get retries(): number {
    return this.#retries;
  }

  /** Sends a request, and again after each answer that asks for patience. */
  async send(url: URL, body = this.#call.body): Promise<HttpAnswer> {
    const { log } = this.#context;
    const used = { 429: 0, '5xx': 0 };
    for (;;) {
      const answer = await this.#sendOnce(url, body);
      const { status, headers } = answer;
      // Undefined means that the answer is final, whether it is a success or a failure.
      const kind = status === 429 ? 429 : this.#unavailable.includes(status) ? '5xx' : undefined;
      if (!kind || used[kind] >= this.#limits[kind]) return answer;

      used[kind]++;
      this.#retries++;
      // Only a 429 is asked for its retry-after header; the other kind waits a fixed 5 seconds.
      const waitMs = kind === 429 ? retryAfterMs(headers.get('retry-after')) : HTTP_5XX_BACKOFF_MS;
      const what = kind === 429 ? 'HTTP 429 Rate-Limited' : `HTTP ${status} transient error`;
      const count = `${used[kind]}/${this.#limits[kind]}`;
      log.warn(`${what} — waiting ${Math.round(waitMs / 1000)}s before retry ${count}…`);
      await this.#wait(waitMs, kind);
    }
  }

  async #sendOnce(url: URL, body: string | undefined): Promise<HttpAnswer> {
    const { method, headers, allowInsecureTls } = this.#call;
    const { task, signal } = this.#context;
    const timeoutMessage = `HTTP request timed out after ${this.#timeoutMs}ms`;
    // The time covers redirects and the reading of the body, so a service that stalls halfway is
    // stopped too. The pauses between attempts lie outside it, and each attempt gets the full time
    // again.
    return withinTime({ ms: this.#timeoutMs, timeoutMessage, signal }, async (ending) => {
      const response = await fetchWithValidatedRedirects(
        url,
        { method, headers, body, signal: ending },
        {
          label: URL_LABEL,
          redirectLabel: 'HTTP request redirect',
          allowInsecureTls,
          owner: { taskId: task.id, workflowId: task.workflowId },
          allowedOrigins: this.#allowedOrigins,
          // Asked by header name, as the names known to carry secrets do not cover a header that
          // the step filled with one.
          isSensitiveHeader: (name) => this.#isSecret(name),
        },
      );
      // Read inside the time limit, and given up with an error beyond 10,485,760 bytes instead of
      // being cut short.
      const { text, bytes } = await readResponseTextCapped(response, HTTP_RESPONSE_MAX_BYTES, {
        onOverflow: 'throw',
        overflowMessage: (size) =>
          `HTTP response body too large (at least ${megabytes(size)} MB); limit is ${megabytes(HTTP_RESPONSE_MAX_BYTES)} MB. Ask the API for fewer records or a page at a time.`,
      });
      const { ok, status, statusText, headers: answered } = response;
      return {
        ok,
        status,
        statusText,
        headers: answered,
        text,
        bytes,
        body: parseBody(response, text),
      };
    });
  }

  /** As a header of a connector, by its name, as the place of the credential, or because it holds one of the run's secrets. */
  #isSecret(name: string): boolean {
    const { headers, secretNames, isForConnector } = this.#call;
    // What this call would send under the name. Headers finds it in any letter case, and a name
    // that is not there counts as holding nothing.
    const value = headers.get(name) ?? '';
    return (
      (isForConnector && staysWithConnector(name)) ||
      SENSITIVE_NAME.test(name) ||
      secretNames.includes(name.toLowerCase()) ||
      Object.values(secretsOf(this.#context)).some((secret) => secret && value.includes(secret))
    );
  }

  async #wait(ms: number, kind: string | number): Promise<void> {
    const { signal } = this.#context;
    // The sleep yields a true value when the signal broke it off. A date 90 days ahead gives
    // 7,776,000,000 ms, which is cut to 2,147,483,647 here.
    if (!(await cancellableSleep(Math.min(ms, LONGEST_TIMER_MS), signal))) return;
    // The signal can also fire for another reason than a cancelled run, so the two get different
    // errors.
    if (this.#context.isCancelled()) throw new WorkflowCancelledError();
    throw new Error(`HTTP request aborted during ${kind} backoff`);
  }
}

/**
 * Falls back to the usual count for a missing or unreadable setting and keeps the rest between 0
 * and the maximum. With 3 and 5 as for 429: "abc" gives 3, 9 gives 5, -1 and false give 0.
 */
function retryLimit(written: unknown, usual: number, most: number): number {
  const count = written == null ? NaN : Number(written);
  return Number.isNaN(count) ? usual : Math.min(Math.max(count, 0), most);
}

/** The header names seconds or a date. */
function retryAfterMs(header: string | null): number {
  // A missing header becomes 0 and a date becomes NaN, so neither passes the test below.
  const seconds = Number(header);
  if (seconds > 0) return Math.min(seconds * 1000, LONGEST_RETRY_AFTER_MS);
  // A number that got this far is 0 or less. It must not reach Date.parse, which may read a bare
  // number as a year, so it ends in the default of 60 seconds.
  const date = header === null || Number.isFinite(seconds) ? NaN : Date.parse(header);
  // A date that has passed gives 0, which means another try without delay.
  return Number.isNaN(date) ? HTTP_429_DEFAULT_WAIT_MS : Math.max(date - Date.now(), 0);
}

/**
 * Takes types with a suffix too, such as application/problem+json. Any other type leaves the body
 * as text.
 */
const parseBody = ({ headers }: Response, text: string): unknown =>
  /\bapplication\/(?:[\w.+-]+\+)?json\b/i.test(headers.get('content-type') ?? '')
    ? answerValue(text)
    : text;
