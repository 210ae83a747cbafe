/*
 * Runs a step that makes an HTTP call and puts the outcome into the run's results. The call is
 * built from the step, sent through an exchange, and may then take one of three further turns: a
 * renewed sign-in after a 401, the remaining pages of a list, or a repaired body after a refusal.
 * Whichever answer came last decides the status that is published. The result is stored before a
 * failure is thrown, so the order of the closing steps matters. Notices and errors come after it.
 */
import { apiErrorDetail } from '#shared/connectors/api-tool-response';
import { NonRetryableError } from '#shared/errors';
import type { WorkflowStep } from '#shared/workflow/definition';
import { counted } from '#shared/text/counted';
import { plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import type { StepContext } from '#shared/workflow/step-context';

import { collectPaginatedItems } from '../../http/pagination';
import { redactUrlForLog } from '../../http/redact-url';
import { notificationService } from '../../notifications/notification-service';
import { isRefusal } from '../../step-kit/final-failure';
import { runGateway } from '../../step-kit/step-gateway';
import { tellLeftOut } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { secretsOf } from '../../step-kit/templates/render-template';
import { BODILESS, buildHttpCall, type HttpCall } from './http-call';
import { type HttpAnswer, HttpExchange } from './http-exchange';
import { attemptSelfHeal, isHealableFailure } from './self-heal';

const HTTP_PAGINATION_MAX_BYTES = 25 * 1024 * 1024;

/** Sends a request, or one for each page of a list, and publishes the answer. */
export const handler: StepHandler = {
  type: 'HTTP_REQUEST',
  async execute(step, context) {
    // Not a constant, because a renewed sign-in needs a call that is built afresh.
    let call = await buildHttpCall(step, context);
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const { method, url, pagination } = call;
    // Unless somebody wants it, an order is placed once, even if its answer got lost.
    if (!step.retryCount && !BODILESS.includes(method)) context.neverRepeat?.();
    // The address may carry secrets in its query, so it is logged only in its redacted form.
    log.info(`HTTP ${method} ${redactUrlForLog(url, call.secretNames)}`);

    let exchange = new HttpExchange(call, step, context);
    // The clock covers everything that follows: a renewed sign-in, further pages and the time a
    // model takes over a repair.
    const startedAt = Date.now();
    let first = await exchange.send(url);
    // Tried once at most: a second 401 stays in `first` and is handled like other failures. The
    // first call was built before the renewal, so both it and its exchange are replaced rather
    // than sent again.
    if (first.status === 401 && (await call.renewSignIn?.())) {
      call = await buildHttpCall(step, context);
      exchange = new HttpExchange(call, step, context);
      first = await exchange.send(url);
    }
    // Stays undefined without pagination or when the first page failed. The first answer is handed
    // over, so that page need not be fetched again.
    const list =
      pagination && first.ok
        ? await collectPaginatedItems({
            pagination,
            url,
            first,
            fetchPage: (page) => exchange.send(page),
            maxTotalBytes: HTTP_PAGINATION_MAX_BYTES,
          })
        : undefined;
    // A paginated request is not repaired. The repaired body goes out through the same exchange as
    // the refused one.
    const repair =
      first.ok || pagination ? undefined : await heal(first, call, exchange, step, context);
    // After a repair this is the accepted answer, and for a list the last page. The body is then
    // the collected items, while status and headers still come from that one page.
    const last = list?.last ?? repair?.answer ?? first;
    const body = list?.items ?? last.body;
    const durationMs = Date.now() - startedAt;
    // Read only after all requests went out, because pages and a repaired body go through this
    // exchange, too.
    const { retries } = exchange;
    const { ok, status, statusText, headers } = last;
    const pages = list?.pages ?? 1;

    // Stored before the check on `ok` below, so a refused answer can still be found in the results
    // although the step fails. A key that is empty after cleaning gives way to `httpResponse`. The
    // entries `selfHealed` and `pagination` are there only when they apply.
    bag.results[cleanResultKey(step.inputs.responseKey) || 'httpResponse'] = {
      ok,
      status,
      statusText,
      durationMs,
      headers: Object.fromEntries([...headers.keys()].map((name) => [name, headers.get(name)])),
      body,
      retries,
      ...(repair && { selfHealed: true }),
      ...(pagination && {
        pagination: {
          pages,
          itemCount: Array.isArray(body) ? body.length : 0,
          limitReached: list?.limitReached ?? false,
        },
      }),
    };
    log.info(
      `HTTP request completed with ${status} ${statusText} in ${durationMs}ms${retries > 0 ? ` (${retries} retries)` : ''}${pagination ? ` across ${pages} page(s)` : ''}.`,
    );
    // Drops parameters: `text/html; charset=utf-8` becomes `text/html`, and a missing header
    // becomes an empty text.
    const type = headers.get('content-type')?.split(';')[0] ?? '';
    // U+FFFD stands where bytes could not be decoded. In `application/pdf` it means that content
    // was lost, whereas `application/problem+json` matches the pattern and gets no notice. An
    // answer without a type is reported without naming one.
    if (last.text.includes('\uFFFD') && !/^text\/|json|xml/i.test(type)) {
      tellLeftOut(
        context,
        `The answer is a file${type && ` of the type ${type}`}, and only what can be read of it as text was kept.`,
      );
    }
    if (list?.limitReached) {
      tellLeftOut(
        context,
        `The service has more than these ${list.items.length} entries from ${counted(pages, 'page')}: the step's limits ended the list.`,
      );
    }
    if (repair) announceRepair(step, repair.explanation);
    // Failing is the default, and only switching the input off lets the step go on with a refused
    // answer. The class of the error tells whether trying again makes sense, which `isRefusal`
    // decides by the status.
    if (!ok && !inputs.isOff('failOnNon2xx')) {
      const detail = apiErrorDetail(last.body);
      const failure = `HTTP request failed with ${status} ${statusText}${detail && `: ${detail}`}`;
      throw isRefusal(status) ? new NonRetryableError(failure) : new Error(failure);
    }
  },
  // The integration falls back in the order in which the run looks for it: its own id first, then
  // the connector, then a note that nothing is selected.
  summary: (settings) =>
    settings.inputs.sourceMode === 'integration'
      ? {
          source: 'integration',
          integrationId: settings.stored(
            'integrationId',
            settings.isSet('connectorId')
              ? `via connector ${plainText(settings.inputs.connectorId)}`
              : '(not selected)',
          ),
          endpointId: settings.stored('endpointId', '(not selected)'),
          pathParams: settings.isSet('pathParams') ? '(configured)' : 'auto/input params',
          responseKey: settings.stored('responseKey', 'httpResponse'),
        }
      : {
          source: 'manual',
          method: plainText(settings.stored('method', 'GET')).toUpperCase(),
          url: redactUrlForLog(settings.shown('url')),
          responseKey: settings.stored('responseKey', 'httpResponse'),
        },
};

/** Has a model correct a refused body, if the step allows it, and sends that once. */
async function heal(
  refused: HttpAnswer,
  call: HttpCall,
  exchange: HttpExchange,
  { inputs }: WorkflowStep,
  context: StepContext,
): Promise<{ readonly answer: HttpAnswer; readonly explanation: string } | undefined> {
  const { log, providers } = context;
  const { method, url, body = '', bodyFormat, secretNames } = call;
  const { status, statusText, text } = refused;
  // Off unless the input says `true`, in whatever case. Without a provider there is no model to
  // ask.
  const isWanted = new StepInputs(inputs, context).written('selfHealing').toLowerCase() === 'true';
  if (!isWanted || providers.length === 0) return undefined;
  if (!isHealableFailure(method, status, bodyFormat, body)) return undefined;

  log.warn(`HTTP ${status} — attempting AI self-heal of the request body…`);
  // The model gets the redacted address, and the secrets go along so that they can be concealed in
  // the body and in the error text. Both the run's secrets and the credentials of this call are
  // needed for that.
  const outcome = await attemptSelfHeal(runGateway(context, providers), {
    method,
    url: redactUrlForLog(url, secretNames),
    bodyFormat,
    requestBody: body,
    status,
    statusText,
    errorBody: text,
    secrets: [...Object.values(secretsOf(context)), ...call.credentials],
  });
  if (!outcome.healed) {
    log.info(`Self-heal not applied: ${outcome.reason}.`);
    return undefined;
  }
  const { newBody, explanation } = outcome;
  // If this answer is refused as well, undefined is returned and the caller goes on with the first
  // refusal. No second correction is asked for.
  const answer = await exchange.send(url, newBody);
  if (answer.ok) {
    log.info(`Self-heal succeeded (${answer.status}). ${explanation}`);
    return { answer, explanation };
  }
  log.warn(`Self-heal re-issue still failed with ${answer.status}; reporting the original error.`);
  return undefined;
}

/**
 * The notification is not awaited, so the step does not wait for it to be shown.
 */
function announceRepair({ name }: WorkflowStep, explanation: string): void {
  const body = `“${name}” hit an API schema change and Orvane repaired it automatically. ${explanation}`;
  void notificationService.dispatch(['toast', 'desktop'], {
    title: 'Workflow self-healed',
    body,
    level: 'info',
  });
}
