/** What workflows are sorted into. Imported ones may bring categories of their own. */
export const WORKFLOW_CATEGORIES = [
  'General',
  'Automation',
  'Data Processing',
  'Integrations',
  'Development',
  'DevOps',
  'Finance',
  'Marketing',
  'AI & Agents',
] as const;
