/**
 * Form fields shared by the knowledge steps, which spread them to change a label or add a
 * condition.
 */
export const tagsField = {
  key: 'tags',
  label: 'Tags',
  kind: 'text',
  placeholder: 'handbook, policies',
} as const;

/**
 * The scope check of a cleanup treats 'any' as no limit, so keep that word.
 */
export const documentSourceField = {
  key: 'source',
  label: 'Kind of document',
  kind: 'select',
  options: ['any', 'file', 'manual', 'lesson', 'url'],
  optionLabels: ['All', 'Files', 'Written by hand', 'Lessons of agents', 'Web pages'],
} as const;

export const topKField = {
  key: 'topK',
  label: 'Most passages',
  kind: 'text',
  placeholder: '5',
  help: 'How many passages of the knowledge are used at most.',
} as const;
