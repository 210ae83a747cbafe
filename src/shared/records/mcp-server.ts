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

/** What the user gives of a server. What is left out takes its default. */
export type McpServerInput = Pick<McpServerConfig, 'name'> & Partial<McpServerConfig>;

/** A tool as its server describes it. */
export interface McpServerTool {
  readonly serverId: string;
  readonly serverName: string;
  /** Exactly as the server spells it: tools are called by it. */
  readonly name: string;
  readonly description?: string;
  /** A JSON Schema of the arguments. */
  readonly inputSchema?: object;
  readonly annotations?: object;
}

export interface McpResource {
  readonly serverId: string;
  readonly serverName: string;
  readonly uri: string;
  readonly name: string;
  readonly description?: string;
  readonly mimeType?: string;
}

export interface McpPrompt {
  readonly serverId: string;
  readonly serverName: string;
  readonly name: string;
  readonly description?: string;
}

/** What a server can do beside answering tool calls; all false while it is not connected. */
export interface McpCapabilities {
  readonly tasks: boolean;
  /** Tools can run as tasks. */
  readonly taskTools: boolean;
  /** The server may ask the user for input. */
  readonly elicitation: boolean;
}

/** How the sign-in to a remote server stands. */
export interface McpOAuthStatus {
  readonly authorization:
    'not-required' | 'connecting' | 'error' | 'disconnected' | 'expired' | 'connected';
  readonly grantedScopes: readonly string[];
  /** Scopes that the user wants and the server did not grant. */
  readonly missingScopes: readonly string[];
  readonly expiresAt: string | null;
  readonly error: string | null;
}

export interface McpServerStatus extends McpOAuthStatus {
  readonly serverId: string;
  readonly connected: boolean;
  readonly transport: McpServerConfig['transport'];
  /** Why the sign-in or the last connection failed, with what a local program wrote about it. */
  readonly error: string | null;
  readonly capabilities: McpCapabilities;
}

export type McpTaskStatus = 'working' | 'input_required' | 'completed' | 'failed' | 'cancelled';

/** A tool call that the server runs as a task, which outlives connections and restarts. */
export interface McpDurableTask {
  readonly id: string;
  readonly serverId: string;
  readonly remoteTaskId: string;
  readonly toolName: string;
  readonly status: McpTaskStatus;
  readonly statusMessage: string | null;
  readonly pollIntervalMs: number;
  /** Nobody follows the task after this time. */
  readonly deadlineAt: string;
  readonly result: unknown;
  readonly errorMessage: string | null;
  /** What ties the task to its caller. */
  readonly correlation: Readonly<Record<string, unknown>>;
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** The npm package that a local server's command runs. */
export interface McpPackageStatus {
  /** False when the command runs none: then there is nothing to install. */
  readonly manageable: boolean;
  readonly packageName: string | null;
  readonly installed: boolean;
  /** The whole command line of an installation, for the user to agree to. */
  readonly installCommand: string | null;
}

export interface McpPackageRunResult {
  readonly ok: boolean;
  readonly action: 'install' | 'uninstall';
  readonly packageName: string;
  readonly command: string;
  /** What npm wrote, cut to its beginning. */
  readonly output: string;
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
