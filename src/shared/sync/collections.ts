import type { SyncCollectionId } from '../channels/sync';

/** Records that travel as one: either side has all of them, or the user chooses. */
export interface SyncCollection {
  readonly label: string;
  readonly description: string;
  /** Each after those that it refers to. */
  readonly tables: readonly SyncedTable[];
}

export interface SyncedTable {
  readonly name: string;
  /** Columns that never leave this computer, and that nothing from elsewhere changes. */
  readonly stays: readonly string[];
  /** The column that names the record which these are a part of. */
  readonly partOf?: string;
}

export const SYNC_COLLECTIONS: Readonly<Record<SyncCollectionId, SyncCollection>> = {
  workflows: {
    label: 'Workflows',
    description: 'Your workflows and their version history.',
    tables: [
      { name: 'workflow_definitions', stays: [] },
      { name: 'workflow_versions', stays: [], partOf: 'workflow_id' },
    ],
  },
  apps: {
    label: 'Apps',
    description: 'Apps built on your workflows, with their forms.',
    tables: [
      { name: 'app_categories', stays: [] },
      { name: 'app_definitions', stays: [] },
      { name: 'app_form_definitions', stays: [] },
    ],
  },
  templates: {
    label: 'Templates',
    description: 'Document and output templates.',
    tables: [{ name: 'app_template_definitions', stays: [] }],
  },
  connectors: {
    label: 'Connectors',
    description: 'Connector definitions. Credentials stay on the machine that holds them.',
    tables: [{ name: 'api_integrations', stays: ['auth_value'] }],
  },
  knowledge: {
    label: 'Knowledge',
    description: 'Ingested documents. The search index is rebuilt on each machine.',
    tables: [
      {
        name: 'knowledge_documents',
        stays: [
          'index_status',
          // Counts the texts that this computer has had, so that its index knows its own.
          'content_version',
          'indexed_content_version',
          'index_version',
          'active_index_version',
          'indexed_at',
          'index_attempted_at',
          'index_error',
          'index_embedding_model',
          'index_embedding_provider_id',
          'embedding_provider_id',
          'embedding_model',
          'chunk_count',
        ],
      },
      { name: 'knowledge_chunks', stays: ['embedding'], partOf: 'document_id' },
    ],
  },
  projects: {
    label: 'Projects',
    description: 'Projects and the requirements you wrote. Build history and code stay local.',
    tables: [
      {
        name: 'projects',
        stays: [
          'workspace_root',
          'status',
          'status_reason',
          'status_detail',
          'agent_provider_id',
          'agent_model',
          'memory_json',
          'verification_json',
          'updated_at',
        ],
      },
      {
        name: 'project_specs',
        stays: [
          'status',
          'error_message',
          'assurance_status',
          'assurance_result_json',
          'completion_contract_json',
          'built_at',
          'built_hash',
          'stale_reason',
          'updated_at',
        ],
        partOf: 'project_id',
      },
    ],
  },
  memories: {
    label: 'Saved memories',
    description: 'Facts the assistant remembered between conversations.',
    tables: [{ name: 'vibe_memories', stays: [] }],
  },
};

/** Specs and skills are Markdown. No other file of a project is read or written for another computer. */
export const isSpecFile = (path: string): boolean => /\.md$/i.test(path);
