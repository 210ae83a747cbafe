/*
 * Lists what can be said about a connector from its parsed manifest, without any request. Small
 * functions each judge one part and return their checks, which are joined in a fixed order, and
 * overallStatus reduces them to the worst one. The time is a parameter because the support window
 * is the one part that depends on it. Checks that are certain once the manifest has parsed are
 * still listed, as passes.
 */
import { parseJson } from '#shared/workflow/json-value';

import { signInHosts, TEMPLATE_TOKEN, writesRemoteData } from './connector-manifest';
import type { ConnectorManifest } from './manifest-fields';

/** One finding about a connector, for its author and for whoever installs it. */
export interface CompatibilityCheck {
  readonly id: string;
  readonly category: 'manifest' | 'security' | 'permissions' | 'operations' | 'support';
  readonly status: 'pass' | 'warning' | 'fail';
  readonly title: string;
  readonly message: string;
  /** What to change. */
  readonly remediation?: string;
}

/** The worst that was found. A connector that fails cannot be installed. */
export function overallStatus(checks: readonly CompatibilityCheck[]): CompatibilityCheck['status'] {
  // One fail outweighs any number of warnings, wherever it stands in the list. An empty list
  // passes.
  const found = new Set(checks.map(({ status }) => status));
  if (found.has('fail')) return 'fail';
  return found.has('warning') ? 'warning' : 'pass';
}

/** Judges a manifest by its text alone. That it parsed has settled those that always pass. */
export const connectorCompatibilityChecks = (
  manifest: ConnectorManifest,
  nowMs: number = Date.now(),
): CompatibilityCheck[] => [
  {
    id: 'schema',
    category: 'manifest',
    status: 'pass',
    title: 'Manifest contract',
    message: 'Manifest version, identifiers, semantic version, and declarative fields are valid.',
  },
  {
    id: 'transport',
    category: 'security',
    status: 'pass',
    title: 'Secure transport',
    message: 'The base URL uses HTTPS and passed local/private-host restrictions.',
  },
  ...permissionChecks(manifest),
  ...operationChecks(manifest),
  ...signInChecks(manifest),
  ...supportChecks(manifest, nowMs),
  ...advisoryChecks(manifest),
];

/**
 * Has no status of its own: having a finding is what makes it a warning.
 */
type Finding = Pick<CompatibilityCheck, 'message' | 'remediation'>;

/** A warning when there is something to say, and else a pass. */
function warnsOf(
  check: Pick<CompatibilityCheck, 'id' | 'category' | 'title'>,
  finding: Finding | false,
  otherwise: string,
): CompatibilityCheck {
  // A pass gets no remediation key at all, not one that is undefined.
  return finding
    ? { ...check, status: 'warning', ...finding }
    : { ...check, status: 'pass', message: otherwise };
}

function permissionChecks({ permissions, operations, baseUrl }: ConnectorManifest) {
  const used = new Set(operations.map(({ method }) => method));
  // Joined at once, so an empty text means that nothing is unused. The conditions below rely on
  // this.
  const unused = permissions.methods.filter((method) => !used.has(method)).join(', ');
  // Parsing an address puts its host in lower case, so the declared hosts are lowered for the
  // comparison. The message lists them as they were written.
  const hostname = URL.parse(baseUrl)?.hostname;
  const others = permissions.hosts.filter((host) => host.toLowerCase() !== hostname).join(', ');
  // Counts operations whose method is not GET, HEAD or OPTIONS.
  const writes = operations.filter(writesRemoteData).length;
  const category = 'permissions';
  return [
    warnsOf(
      { id: 'least-privilege-methods', category, title: 'Method permissions' },
      unused !== '' && {
        message: `Unused declared methods expand permission scope: ${unused}.`,
        remediation: `Remove ${unused} from permissions.methods — a connector should request only what its operations use.`,
      },
      'Every declared HTTP method is used by an operation.',
    ),
    warnsOf(
      { id: 'least-privilege-hosts', category, title: 'Host permissions' },
      others !== '' && {
        message: `Hosts not used by the relative operation catalog: ${others}.`,
        remediation: `Remove ${others} from permissions.hosts unless an operation genuinely calls it.`,
      },
      'Host scope is limited to the connector base URL.',
    ),
    warnsOf(
      { id: 'remote-writes', category, title: 'Remote write access' },
      writes > 0 && {
        message: `${writes} operation(s) can create, update, or delete remote data.`,
        remediation:
          'Not a defect — but the installer is shown this, so remove any write operation the connector does not actually need.',
      },
      'All operations are read-only.',
    ),
  ];
}

/**
 * Limits the ids in the message, not the count: with seven operations lacking a description, it
 * says 7 of 7 and names the first five.
 */
const MAX_NAMED = 5;

function operationChecks({ operations }: ConnectorManifest): CompatibilityCheck[] {
  const category = 'operations';
  const paged = operations.filter(({ pagination }) => pagination).length;
  // A description of spaces counts as none.
  const undescribed = operations.filter(({ description }) => !description.trim());
  const named = undescribed.slice(0, MAX_NAMED).map(({ id }) => id);
  // The check for a body is made once for each operation that has one, with the operation's id in
  // its own, so the length of this list varies.
  return [
    {
      id: 'operations',
      category,
      status: 'pass',
      title: 'Operation compatibility',
      message: `${operations.length} unique operation(s) compile; ${paged} use bounded pagination.`,
    },
    ...operations
      .filter(({ bodyTemplate }) => bodyTemplate.trim())
      .map(({ id, name, bodyTemplate }): CompatibilityCheck => {
        // With null for each token, {"a": {{ input.a }}, "b": "{{input.b}}"} stays valid, since
        // inside quotes the word is just text, while a={{ input.a }} fails. The result is compared
        // with undefined because a template that is one bare token becomes null, which is valid
        // JSON. The pattern is global and shared: replace starts from the beginning each time,
        // where test would carry a position over.
        const isJson = parseJson(bodyTemplate.replace(TEMPLATE_TOKEN, 'null')) !== undefined;
        return {
          id: `body-json:${id}`,
          category,
          status: isJson ? 'pass' : 'fail',
          title: `${name} body template`,
          message: isJson
            ? 'Body template remains valid JSON after placeholder substitution.'
            : 'Body template is not valid JSON after placeholder substitution.',
        };
      }),
    warnsOf(
      { id: 'tool-metadata', category, title: 'Tool metadata' },
      undescribed.length > 0 && {
        message: `${undescribed.length} of ${operations.length} operation(s) have no description: ${named.join(', ')}.`,
        remediation:
          'Add a one-line description to each operation. It is what a user reads when choosing a tool in a workflow; without it the picker shows only the id.',
      },
      'Every operation carries a description a user can choose from.',
    ),
  ];
}

function signInChecks({ auth, webhookTrigger }: ConnectorManifest): CompatibilityCheck[] {
  // These two are there for any manifest. The ones for OAuth and for a webhook are added only if
  // it declares them, so their absence means that the feature is not used.
  const checks: CompatibilityCheck[] = [
    {
      id: 'runtime-compatibility',
      category: 'manifest',
      status: 'pass',
      title: 'Runtime compatibility',
      message: `This build can execute "${auth.type}" authentication over HTTPS.`,
    },
    {
      id: 'auth',
      category: 'security',
      status: 'pass',
      title: 'Credential boundary',
      message: `Authentication uses the ${auth.type} credential boundary; hard-coded credential headers are prohibited.`,
    },
  ];
  if (auth.oauth2) {
    checks.push({
      id: 'oauth2',
      category: 'security',
      status: 'pass',
      title: 'Managed OAuth 2.0',
      message: `Declares browser-authorization OAuth 2.0 with PKCE against ${signInHosts(auth.oauth2).join(', ')}. The client secret (if the provider requires one) is supplied by the installer, never the manifest.`,
    });
  }
  if (webhookTrigger) {
    checks.push({
      id: 'webhook-trigger',
      category: 'operations',
      status: 'pass',
      title: 'Inbound webhook trigger',
      message: `Declares an inbound trigger ("${webhookTrigger.name}") verified with HMAC-SHA256 over header "${webhookTrigger.signature.headerName}". The signing secret is supplied by the installer.`,
    });
  }
  return checks;
}

type Lifecycle = NonNullable<ConnectorManifest['lifecycle']>;

/**
 * Keyed by the status type, so a new status does not compile until it has an entry.
 */
const LIFECYCLES: Readonly<
  Record<Lifecycle['status'], Pick<CompatibilityCheck, 'status' | 'title' | 'message'>>
> = {
  active: {
    status: 'pass',
    title: 'Active support',
    message: 'The connector lifecycle is active.',
  },
  maintenance: {
    status: 'warning',
    title: 'Maintenance mode',
    message: 'The connector receives maintenance updates only.',
  },
  deprecated: {
    status: 'warning',
    title: 'Connector deprecated',
    message: 'The publisher marked this connector as deprecated.',
  },
  revoked: {
    status: 'fail',
    title: 'Connector revoked',
    message: 'The publisher marked this connector version as revoked.',
  },
};

/**
 * Ninety days in milliseconds, the unit of Date.parse.
 */
const SUPPORT_ENDS_SOON_MS = 90 * 24 * 60 * 60 * 1000;

function supportChecks({ lifecycle }: ConnectorManifest, nowMs: number): CompatibilityCheck[] {
  // A manifest without a lifecycle is treated as active.
  const { status = 'active', message, supportUntil } = lifecycle ?? {};
  const known = LIFECYCLES[status];
  // The publisher's message replaces the standard one, except for an active connector. An empty
  // message is falsy, so the standard text stays.
  const ownWords = status !== 'active' && message;
  // The order of the spreads matters: the publisher's words must come after the known entry to
  // replace its message. Status and title stay those of the entry.
  const check: CompatibilityCheck = {
    id: 'lifecycle',
    category: 'support',
    ...known,
    ...(ownWords && { message: ownWords }),
  };
  // Without a date there is no check of the support window, not even a pass.
  if (supportUntil === undefined) return [check];
  // Negative once the date has passed. Exactly at the date it is zero, which is not over but soon,
  // and so a warning.
  const left = Date.parse(supportUntil) - nowMs;
  const isOver = left < 0;
  // The two are judged apart: an active connector still fails when its support has ended.
  return [
    check,
    {
      id: 'support-window',
      category: 'support',
      status: isOver ? 'fail' : left < SUPPORT_ENDS_SOON_MS ? 'warning' : 'pass',
      title: 'Support window',
      message: isOver
        ? `Publisher support ended ${supportUntil}.`
        : `Publisher support continues until ${supportUntil}.`,
    },
  ];
}

/** Those that concern this very version. */
export const affectingAdvisories = ({ advisories, version }: ConnectorManifest) =>
  advisories.filter(({ affectedVersions }) =>
    affectedVersions.some((affected) => affected === '*' || affected === version),
  );

function advisoryChecks(manifest: ConnectorManifest): CompatibilityCheck[] {
  const category = 'security';
  // An advisory counts if one of its entries is * or equals the version as text, so 1.1.0 does not
  // concern version 1.2.0.
  const affecting = affectingAdvisories(manifest);
  // This pass also covers a manifest that has advisories, as long as none is for its version.
  if (affecting.length === 0) {
    return [
      {
        id: 'advisories',
        category,
        status: 'pass',
        title: 'Security advisories',
        message: 'No declared advisory affects this connector version.',
      },
    ];
  }
  // High and critical ones fail, which makes the overall status fail. Others warn. The advisory's
  // id is part of the check's, so that each can be found by itself.
  return affecting.map(({ id, severity, summary, fixedVersion }) => ({
    id: `advisory:${id}`,
    category,
    status: severity === 'high' || severity === 'critical' ? 'fail' : 'warning',
    title: `${severity.toUpperCase()} · ${id}`,
    message: fixedVersion ? `${summary} Fixed in ${fixedVersion}.` : summary,
  }));
}
