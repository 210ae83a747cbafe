/*
 * Supplies the fixed texts of the trust panel: general assurances, where each kind of data is
 * stored, and what agents and connectors may reach. These are constants that no setting
 * influences. They describe behaviour that is implemented elsewhere, so a change to storage,
 * encryption, sandboxing or approval has to be carried over into the wording by hand.
 */
import type { IconName } from '../icon/icons';

// What Orvane promises whatever the user has set up.

interface Assurance {
  readonly icon: IconName;
  /**
   * A style name such as 'qx-tone-info', from the same family as the panel's provider tags. It is
   * a plain string, so the compiler does not catch a misspelling.
   */
  readonly tone: string;
  readonly heading: string;
  readonly text: string;
}

interface StorageLocation {
  readonly category: string;
  readonly description: string;
  readonly locationSummary: string;
  readonly privacyGuarantee: string;
}

interface Permission {
  readonly category: string;
  readonly resource: string;
  readonly description: string;
  /**
   * Information for the reader: changing it alters what is shown, not whether approval is asked
   * for.
   */
  readonly requiresUserApproval: boolean;
}

export const assurances: readonly Assurance[] = [
  {
    icon: 'database',
    tone: 'qx-tone-success',
    heading: 'Local-First Architecture',
    text: 'Workflows, dynamic apps, documents, and vector indexes operate locally in an offline-capable SQLite database.',
  },
  {
    icon: 'lock',
    tone: 'qx-tone-info',
    heading: 'Encrypted Secrets Vault',
    text: 'API keys and credentials are encrypted at rest with AES-256. Raw secrets are never included in exports or logs.',
  },
  {
    icon: 'shield',
    tone: 'qx-tone-warning',
    heading: 'Path Traversal Protection',
    text: 'File operations are strictly sandboxed inside explicitly selected workspace roots. Escape via symlinks is blocked.',
  },
];

/**
 * Split by how the data is kept: documents and outputs in the database and file system,
 * credentials in the encrypted vault, logs as files in a directory of their own.
 */
export const storageLocations: readonly StorageLocation[] = [
  {
    category: 'Workspaces & Documents',
    description: 'Knowledge documents, workflows, and task outputs',
    locationSummary: 'Local SQLite Database & Local Filesystem',
    privacyGuarantee:
      'Stored entirely on your local machine. Never uploaded to cloud without explicit export or sync.',
  },
  {
    category: 'API Keys & Secrets',
    description: 'Provider API keys, token secrets, and OAuth credentials',
    locationSummary: 'Encrypted Secrets Vault',
    privacyGuarantee:
      'Encrypted with AES-256 in local vault. Secrets are never transmitted in plaintext or logs.',
  },
  {
    category: 'Audit & Diagnostic Logs',
    description: 'Operation logs, execution traces, and error dumps',
    locationSummary: 'Local AppData logs directory',
    privacyGuarantee:
      'Sanitized JSONL files with automatic retention pruning. Prompts and secrets are excluded.',
  },
];

/**
 * Only the terminal entry is marked as requiring approval; the other two describe limits, namely
 * the project directory and the configured endpoints.
 */
export const permissions: readonly Permission[] = [
  {
    category: 'Filesystem Access',
    resource: 'Workspace Folders',
    description:
      'Agents and workflows can only read/write files within the chosen project directory.',
    requiresUserApproval: false,
  },
  {
    category: 'Tool & Terminal Execution',
    resource: 'Terminal / Shell commands',
    description:
      'Critical or destructive operations require explicit human approval prior to execution.',
    requiresUserApproval: true,
  },
  {
    category: 'Network & MCP Connectors',
    resource: 'External API Calls',
    description:
      'Connectors only reach explicitly configured integration endpoints and MCP servers.',
    requiresUserApproval: false,
  },
];
