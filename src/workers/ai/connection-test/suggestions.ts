/*
 * Turns the outcome of a provider test into sentences of advice. A chosen model that the result
 * lists as unavailable settles the matter alone. Otherwise the message and the probe lines among
 * the diagnostics are matched against patterns, with special refusals sorted out before the
 * general rules. A success yields at most one hint, while a failure yields at least one sentence.
 * The lines are found by how their labels begin, so those labels must stay in step with the code
 * that pushes them.
 */
import { isKeyRefusal, isNoCreditError } from '#shared/ai/failure-class';
import { defaultChatPath, defaultModelsPath } from '#shared/ai/provider-defaults';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ProviderTestResult } from '#shared/records/provider';

import { protocols } from '../protocols/protocols';

/**
 * The marks are written in lower case because they are tested against lowercased text. They carry
 * no "g" flag, with which test() would remember its position between calls.
 */
type Rule = readonly [marks: RegExp, sentence: string];

const ACCESS: Rule = [
  /\b40[13]\b|unauthorized|forbidden|invalid api key|api key not valid|authentication/,
  'Check the API key, header name, and value prefix. OpenAI-compatible providers usually use Authorization with Bearer.',
];
const RATE_LIMIT: Rule = [
  /\b429\b|rate.?limit|too many requests/,
  'The provider is rate-limiting the test. Configure RPM/TPM limits or wait for the provider quota window to reset.',
];

const NO_CREDIT =
  'The key is right, but its account has no credit left. Add some at the provider, then test again.';
const TURNED_AWAY =
  'The request was turned away, and not for its key. A proxy of your network may block it, or the service does not serve this account or country.';

/** Only the first that fits says why no connection came about. */
const CONNECTION: readonly Rule[] = [
  [
    /self.?signed|unable to verify|certificate|cert_|x509|ssl routines/,
    'If this is an internal gateway with a self-signed certificate, enable the self-signed TLS option for this provider.',
  ],
  [
    /enotfound|getaddrinfo/,
    'The hostname could not be resolved (DNS lookup failed). Check the base URL for typos and confirm this machine can reach that host.',
  ],
  [
    /econnrefused/,
    'The connection was refused. Check the port and that the service is actually listening there — a firewall, wrong port, or a stopped service would all cause this.',
  ],
  [
    /etimedout|timed out|timeout/,
    'The connection timed out. Check that this machine has network access to the host, and that no firewall/proxy is silently dropping the request.',
  ],
  [
    /fetch failed|invalid url/,
    'Check that the base URL is correct and reachable from this machine, including scheme and port.',
  ],
];

/**
 * Lines with other labels stay out of the matched text, so that a word or number in the
 * description of the set-up cannot set off a rule.
 */
const ANY_PROBE = /^(?:Models probe|Failure|Chat probe \()/;

/** What the user can do next, in sentences. */
export function suggestionsFor(provider: ResolvedProvider, result: ProviderTestResult): string[] {
  const { model } = provider;
  return model && result.unavailableModels?.includes(model)
    ? [`The provider does not have ${model}. Choose another default model for this Agent.`]
    : suggestionsForConnection(provider, result);
}

function suggestionsForConnection(
  provider: ResolvedProvider,
  { ok, message = '', models = [], diagnostics = [] }: ProviderTestResult,
): string[] {
  // A prefix is enough, since the label of a chat probe goes on with the model name. Of several
  // chat probes the first one counts, and without a match the value is empty.
  const valueOf = (label: string) =>
    diagnostics.find((line) => line.label.startsWith(label))?.value ?? '';
  const modelsProbe = valueOf('Models probe');
  const chatProbe = valueOf('Chat probe (');
  if (ok) {
    if (models.length === 0) {
      return [
        'Connection works, but no models were returned. Add the exact model name manually before using this provider.',
      ];
    }
    // For example, "404 Not Found" for the list and "200 OK" for the chat give the hint. Without a
    // models probe there is nothing to explain.
    return modelsProbe && !/^2\d\d/.test(modelsProbe) && /^2\d\d/.test(chatProbe)
      ? [
          'Chat completions works even though the models endpoint did not. You can keep this setup if the configured model is correct.',
        ]
      : [];
  }

  const tried = diagnostics.filter(({ label }) => ANY_PROBE.test(label)).map(({ value }) => value);
  const told = [message, ...tried].join(' ');
  // This has to come before the rules: a 429 with "insufficient_quota" would otherwise be taken
  // for rate limiting, and waiting would not help.
  if (isNoCreditError(told)) return [NO_CREDIT];
  // ACCESS matches every 403, so a refusal for the country or by a proxy would be blamed on the
  // key if it got that far.
  if (/\berror 403\b/.test(message) && !isKeyRefusal(message)) return [TURNED_AWAY];
  const text = told.toLowerCase();
  const fits = ([marks]: Rule) => marks.test(text);
  // Several causes may apply at once, and their sentences keep this order. Entries that do not
  // apply are false or undefined and are filtered out below.
  const suggestions = [
    fits(ACCESS) && ACCESS[1],
    /\b404\b|not found/.test(text) && wrongPath(provider, modelsProbe, chatProbe),
    fits(RATE_LIMIT) && RATE_LIMIT[1],
    CONNECTION.find(fits)?.[1],
    !provider.model &&
      !fits(ACCESS) &&
      !protocols[provider.apiProtocol].localRuntime &&
      'Add a default model name so Orvane can run a chat probe when the models endpoint is unavailable.',
  ].filter((sentence) => typeof sentence === 'string');
  return suggestions.length > 0
    ? suggestions
    : [
        'Confirm the selected protocol matches the server API, then re-test with the provider documentation open for the expected paths and auth headers.',
      ];
}

function wrongPath(
  { apiProtocol }: ResolvedProvider,
  modelsProbe: string,
  chatProbe: string,
): string {
  // The chat path goes first, as a 404 there stops the chat itself, while a missing list may not.
  if (/\b404\b/.test(chatProbe)) {
    const usual = defaultChatPath(apiProtocol) ?? 'provider-specific';
    return `Verify the chat path. For ${apiProtocol}, the usual value is ${usual}.`;
  }
  if (/\b404\b/.test(modelsProbe)) {
    const usual = defaultModelsPath(apiProtocol) ?? 'not required';
    return `Verify the models path. For ${apiProtocol}, the usual value is ${usual}.`;
  }
  return 'Verify the base URL and API path. A 404 usually means the host is reachable but the endpoint path is wrong.';
}
