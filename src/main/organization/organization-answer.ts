/*
 * Turns the JSON text of the cloud service into a checked answer. Each level is wrapped in Object,
 * so missing or null parts read as empty and end in defaults, while a text that is not JSON still
 * throws to the caller. Without an organization the answer is a bare null; otherwise agents are
 * read only when the sync part says that they changed.
 */
import type { OrganizationAgent, OrganizationContext } from '#shared/records/organization';

/** What the cloud service says of the account's organization. */
export interface OrganizationAnswer {
  readonly organization: Omit<
    OrganizationContext,
    'agents' | 'syncedAt' | 'stale' | 'lastError'
  > | null;
  /** Absent while they are as they were at the revision that was sent. */
  readonly agents?: readonly OrganizationAgent[];
  /**
   * The caller sends it back with its next question, to learn whether the agents changed since.
   */
  readonly revision?: string;
  readonly graceMinutes?: number;
  readonly pollSeconds?: number;
}

export function readOrganizationAnswer(json: string): OrganizationAnswer {
  const data = Object(Object(JSON.parse(json)).data);
  // Only a real true counts; the text "true" or a 1 reads as no organization.
  if (data.inOrganization !== true) return { organization: null };
  const sync = Object(data.sync);
  return {
    organization: {
      inOrganization: true,
      organizationId: text(data.organizationId) ?? '',
      organizationName: text(data.organizationName) ?? '',
      organizationSlug: text(data.organizationSlug) ?? '',
      organizationStatus: text(data.organizationStatus) ?? 'ACTIVE',
      role: text(data.role) ?? '',
    },
    agents: sync.changed === true ? readAgents(sync.agents) : undefined,
    revision: text(sync.revision) ?? undefined,
    graceMinutes: number(sync.graceMinutes) ?? undefined,
    pollSeconds: number(sync.pollSeconds) ?? undefined,
  };
}

/**
 * A changed answer without a list gives an empty one, which replaces the known agents, whereas
 * undefined keeps them.
 */
function readAgents(agents: unknown): OrganizationAgent[] {
  if (!Array.isArray(agents)) return [];
  return agents.map(Object).flatMap((agent): OrganizationAgent[] => {
    const id = text(agent.id);
    // The check runs on text, so the numeric id 0 is kept as "0", while a null entry or an empty
    // id is dropped.
    if (!id) return [];
    return [
      {
        id,
        providerName: text(agent.providerName),
        apiProtocol: text(agent.apiProtocol),
        model: text(agent.model),
        modelsJson: text(agent.modelsJson),
        modelClassificationsJson: text(agent.modelClassificationsJson),
        extraHeadersJson: text(agent.extraHeadersJson),
        purposesJson: text(agent.purposesJson),
        modelsPath: text(agent.modelsPath),
        hasApiKey: agent.hasApiKey === true,
        enabled: agent.enabled === true,
        requestsPerMinute: number(agent.requestsPerMinute),
        tokensPerMinute: number(agent.tokensPerMinute),
      },
    ];
  });
}

/** Ids may be numbers. */
const text = (value: unknown): string | null =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : null;

/**
 * Stricter than text: "60" gives null, so the caller keeps the value it had.
 */
const number = (value: unknown): number | null => (typeof value === 'number' ? value : null);
