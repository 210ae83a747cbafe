/** Every file of table definitions, one line each. What they export belongs to the database. */
export * from './schema/agent-runs';
export * from './schema/apps';
export * from './schema/assistant';
export * from './schema/chat-coding';
export * from './schema/dashboards';
export * from './schema/integrations';
export * from './schema/knowledge';
export * from './schema/project-assurance';
export * from './schema/projects';
export * from './schema/providers';
export * from './schema/settings';
export * from './schema/tasks';
export * from './schema/triggers';
export * from './schema/workflows';
