/** An AI agent that an organization provides, as the cloud service describes it. */
export interface OrganizationAgent {
  readonly id: string;
  readonly providerName: string | null;
  readonly apiProtocol: string | null;
  readonly model: string | null;
  /** Texts of JSON. */
  readonly modelsJson: string | null;
  readonly modelClassificationsJson: string | null;
  readonly extraHeadersJson: string | null;
  readonly purposesJson: string | null;
  /** Set when the agent can list its models. */
  readonly modelsPath: string | null;
  /** Whether the organization has set a key. It never reaches this computer. */
  readonly hasApiKey: boolean;
  readonly enabled: boolean;
  readonly requestsPerMinute: number | null;
  readonly tokensPerMinute: number | null;
}

/** The organization that governs this desktop, if the signed-in account belongs to one. */
export interface OrganizationContext {
  readonly inOrganization: boolean;
  readonly organizationId: string | null;
  readonly organizationName: string | null;
  readonly organizationSlug: string | null;
  readonly organizationStatus: string | null;
  /** What the account is in it. */
  readonly role: string | null;
  readonly agents: readonly OrganizationAgent[];
  /** When the cloud service last answered, in milliseconds since the epoch. */
  readonly syncedAt: number | null;
  /** That was too long ago. The agents stay until it answers. */
  readonly stale: boolean;
  readonly lastError: string | null;
}
