/*
 * Runs one tool call against a stored connector: it builds the request, fetches the first page
 * within limits of time and size, and gathers the further pages when the endpoint is a list. A 401
 * can lead to one renewal of the connector's token, after which the request is built and sent
 * again. An error status from the API comes back as an answer, whereas a connector that is gone or
 * a page that is too large makes the call throw.
 */
import { withinTime } from '#node/within-time';
import type { ApiToolResponse } from '#shared/connectors/api-tool-response';
import { NonRetryableError } from '#shared/errors';

import {
  apiIntegrationRepo,
  type StoredApiIntegration,
} from '../../database/repos/api-integration-repo';
import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import { collectPaginatedItems, type Page } from '../../http/pagination';
import { answerValue, megabytes, readResponseTextCapped } from '../../http/read-response';
import { assertApiIntegrationUsable } from '../assert-api-integration-usable';
import type { ToolCallOptions } from '../connector-source';
import { managedOAuthService } from '../managed-oauth-service';
import { staysWithConnector } from './connector-headers';
import { findEndpointTool } from './find-tool';
import type { ToolArguments } from './given-arguments';
import type { ConnectorRuntimeRequest } from './runtime-request';
import { toolRequest } from './tool-request';

/**
 * Counts for each page, not for the whole list, so a list of 9 pages may take up to 135 seconds.
 */
const PAGE_TIMEOUT_MS = 15_000;
const TOOL_RESPONSE_MAX_BYTES = 5 * 1024 * 1024;
const TOOL_PAGINATION_MAX_BYTES = 25 * 1024 * 1024;

export interface ApiToolCallOptions extends ToolCallOptions {
  /** What differs from the connector's settings for this one call. */
  readonly runtimeRequest?: ConnectorRuntimeRequest;
  /** Of the workflow that calls; the global ones when absent. */
  readonly secrets?: Readonly<Record<string, string>>;
}

interface ToolPage extends Page {
  readonly status: number;
}

/** Calls an endpoint of an imported API with arguments, and follows its list to the end. */
export async function executeTool(
  integrationId: string,
  toolName: string,
  toolArguments: ToolArguments,
  { signal, runtimeRequest, secrets }: ApiToolCallOptions = {},
): Promise<ApiToolResponse> {
  // Comes first, so a call that was already cancelled touches neither the database nor the
  // network.
  signal?.throwIfAborted();
  const integration = apiIntegrationRepo.get(integrationId);
  if (!integration) throw new NonRetryableError('This connector no longer exists.');
  assertApiIntegrationUsable(integration, runtimeRequest?.authentication);
  // A function, because the request must be built afresh after a renewal; the headers of the first
  // attempt would carry the old token.
  const prepare = () =>
    toolRequest({
      integration,
      ...findEndpointTool(integration, toolName),
      toolArguments,
      runtimeRequest,
      secrets,
    });
  // `fetchPage` reads `request` each time it runs, so assigning these again below is enough to
  // make later pages use the new headers.
  let { url, pagination, ...request } = await prepare();

  const limit = { ms: PAGE_TIMEOUT_MS, timeoutMessage: `Connector tool "${toolName}" timed out.` };
  const fetchPage = (page: URL) =>
    withinTime({ ...limit, signal }, async (ending): Promise<ToolPage> => {
      const response = await fetchWithValidatedRedirects(
        page,
        { ...request, signal: ending },
        {
          label: 'Connector tool',
          allowInsecureTls: integration.allowInsecureTls,
          isSensitiveHeader: staysWithConnector,
        },
      );
      // Read inside the time limit too, so an answer that starts quickly and then trickles still
      // runs into it.
      const { text, bytes } = await readResponseTextCapped(response, TOOL_RESPONSE_MAX_BYTES, {
        onOverflow: 'throw',
        overflowMessage: (size) =>
          `${integration.name} returned more than 5 MB for "${toolName}" (at least ${megabytes(size)} MB), over the limit. Narrow the request — ask for fewer records, or a page at a time.`,
      });
      const { ok, status } = response;
      return { ok, status, bytes, body: answerValue(text) };
    });

  let first = await fetchPage(url);
  // Tried once only: a second 401 is not ok and is returned as the answer just below.
  if (first.status === 401 && (await isRenewed(integration, runtimeRequest))) {
    ({ url, pagination, ...request } = await prepare());
    first = await fetchPage(url);
  }
  if (!pagination || !first.ok) return answerOf(first);
  const { items, pages, limitReached, last } = await collectPaginatedItems({
    pagination,
    url,
    first,
    fetchPage,
    maxTotalBytes: TOOL_PAGINATION_MAX_BYTES,
  });
  // When a later page fails, its answer replaces the items gathered so far, so that a partial list
  // cannot pass for a whole one.
  if (!last.ok) return answerOf(last);
  return { status: last.status, ok: true, body: items, pagination: { pages, limitReached } };
}

/** Whether the connector signs in with a token of its own, and has another one now. */
async function isRenewed(
  { id, authType }: StoredApiIntegration,
  { authentication }: ConnectorRuntimeRequest = {},
): Promise<boolean> {
  // A call that brings its own credential must not renew the connector's token. An absent
  // `authentication` counts as "inherit".
  const isOwn = authType === 'oauth2' && (authentication?.type ?? 'inherit') === 'inherit';
  return isOwn && managedOAuthService.renewAccessToken(id);
}

const answerOf = ({ status, ok, body }: ToolPage): ApiToolResponse => ({ status, ok, body });
