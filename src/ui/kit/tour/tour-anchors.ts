/**
 * The elements that guided tours point at. Each carries its name as `data-tour-id`; a step whose
 * element is missing shows its card in the middle of the window.
 */
export const tourAnchors = {
  'sidebar-search': 'the search button of the sidebar',
  'sidebar-navigation': 'the main navigation',
  'nav-marketplace': 'the link to the marketplace',
  'nav-agents': 'the link to the agents',
  'dashboard-getting-started-progress': 'the checklist on the home screen',
  'home-intents': 'the first steps that the home screen offers',
  'agents-add': 'the button that adds an agent',
  'assistant-composer': "the assistant's prompt field",
  'workflows-create': 'the button that creates a workflow',
  'workflows-list': 'the list of workflows',
  'knowledge-add': 'the button that adds documents',
  'knowledge-ask': 'the field that asks the knowledge base',
  'marketplace-search': 'the search field of the marketplace',
  'marketplace-items': 'the items of the marketplace',
  'apps-create': 'the button that creates an app',
  'apps-list': 'the list of apps',
  'connectors-add': 'the button that adds a connector',
  'connectors-list': 'the list of connectors',
  'projects-create': 'the button that creates a project',
  'tasks-create': 'the button that creates a task',
} as const;

export type TourAnchor = keyof typeof tourAnchors;
