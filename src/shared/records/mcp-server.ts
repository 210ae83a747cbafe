/** An MCP server as the user set it up. */
export interface McpServerConfig {
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
  /** A program on this machine, or an address. */
  readonly transport: 'stdio' | 'streamable-http';
  readonly command: string;
  readonly arguments: readonly string[];
  readonly environmentVariables: Readonly<Record<string, string>>;
  readonly endpointUrl: string | null;
  readonly oauthClientId: string | null;
  readonly oauthScopes: readonly string[];
  /** Where these lists name something, nothing else is allowed. */
  readonly allowedTools: readonly string[];
  readonly allowedEnvironments: readonly string[];
  readonly durableTasksEnabled: boolean;
}

/** What an MCP server wants to know from the user before it goes on. */
export interface McpElicitation {
  readonly id: string;
  readonly serverId: string;
  readonly serverName: string;
  readonly remoteTaskId: string | null;
  readonly toolName: string | null;
  readonly status: 'pending' | 'accepted' | 'declined' | 'cancelled';
  readonly message: string;
  /** The form, as a JSON schema. */
  readonly requestedSchema: Readonly<Record<string, unknown>>;
  readonly response: Readonly<Record<string, unknown>> | null;
  readonly createdAt: string;
  readonly resolvedAt: string | null;
}
