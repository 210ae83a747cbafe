/*
 * Holds the guided tours of the interface as plain data for whatever plays them. Each tour is a
 * list of steps, and a step carries the text of a card and, if it needs them, the route to be on
 * and a CSS selector for the element to point at. Selectors are made by one small helper from
 * anchor names that the compiler checks. The whole list is built once, when the module is first
 * imported, and its types make it readonly, so progress through a tour has to be kept elsewhere.
 */
import type { IconName } from '../icon/icons';
import { formatShortcutLabel } from '../keyboard/platform';
import type { TourAnchor } from './tour-anchors';

/**
 * One tour: what is needed to offer it in a list, together with the steps to play. In the tours
 * below, startRoute equals the route of the first step, as with '/workflows' in first-workflow, so
 * a page that moves has to be changed in both places.
 */
export interface TourDefinition {
  /**
   * Needed to tell steps apart as well: step ids such as 'list', 'create' and 'add' come back in
   * several tours, so only the tour id and step id together name one step.
   */
  readonly id: string;
  readonly title: string;
  readonly description: string;
  /**
   * Restricted to the names of the icon set, so a misspelled icon fails to compile.
   */
  readonly icon?: IconName;
  /**
   * A closed set, so a new category has to be added here before a tour can use it. Several tours
   * may share one: first-marketplace, first-app and first-connector are all 'extensibility'.
   */
  readonly category: 'essentials' | 'ai' | 'automation' | 'extensibility' | 'projects';
  /** How long the tour takes, to be shown. */
  readonly estimatedDuration: string;
  /**
   * Kept by hand: nothing here derives it from the steps, so editing a step leaves it unchanged.
   */
  readonly version: number;
  /** Shown before the tour starts. */
  readonly startRoute?: string;
  /**
   * Array order is the order of the story, and the texts build on it: first-workflow goes from the
   * list to the create button on '/workflows', and only then to '/tasks' to run the result.
   */
  readonly steps: readonly TourStep[];
}

/**
 * One card of a tour. Only id, title and description are required. A step may name a route without
 * an element, as 'checks' in first-project does, or an element without a route, as the sidebar
 * steps of the first tour do; those name no page of their own, which is why the last step of that
 * tour names '/home' again.
 */
export interface TourStep {
  /** Unique within its tour. */
  readonly id: string;
  readonly title: string;
  readonly description: string;
  /**
   * An extra line beside the description, for a shortcut or a piece of advice; the steps 'search'
   * and 'add-agent' have one.
   */
  readonly hint?: string;
  /** Label of the button that leads on; "Next" without it. */
  readonly actionLabel?: string;
  /** The element to spotlight; the card is centred without one. */
  readonly targetSelector?: string;
  /** Shown while the step is. */
  readonly route?: string;
  /** Milliseconds to wait between reaching the route and looking for the element. */
  readonly delayMs?: number;
  /**
   * Concerns the card in relation to its target, so it has meaning only together with
   * targetSelector. The 'navigation' and 'search' steps ask for 'right', since they point at the
   * sidebar.
   */
  readonly placement?: 'auto' | 'top' | 'bottom' | 'left' | 'right';
  /** Pixels around the element; 8 without it. */
  readonly highlightPadding?: number;
}

/**
 * Turns an anchor name into an attribute selector: at('sidebar-search') gives
 * [data-tour-id="sidebar-search"]. The TourAnchor type catches a misspelled name at compile time,
 * but not an element that lacks the attribute. The result is an ordinary selector, so two can be
 * joined with a comma to match either element, as the 'progress' step does for a checklist that
 * may be gone.
 */
const at = (anchor: TourAnchor) => `[data-tour-id="${anchor}"]`;

/**
 * The shortcut in the 'search' hint is formatted while this array is built, so its label is
 * settled at import and does not change afterwards. Some descriptions name controls by their
 * visible label, such as Generate beside the create buttons of workflows and apps; renaming such a
 * control means changing the text here too.
 */
export const tours: readonly TourDefinition[] = [
  {
    id: 'getting-started-overview',
    title: 'Explore Orvane',
    description: 'Find your way around the workspace, its search and its building blocks.',
    icon: 'compass',
    category: 'essentials',
    estimatedDuration: '2 min',
    version: 1,
    startRoute: '/home',
    steps: [
      {
        id: 'welcome',
        title: 'Your workspace',
        description:
          'Orvane lets AI agents do real work on your own machine. Your files, keys and history stay with you.',
        route: '/home',
        actionLabel: 'Show me around',
      },
      {
        id: 'navigation',
        title: 'Everything has its place',
        description:
          'Work happens under Workspace. What you build once and use again lies under Building Blocks.',
        targetSelector: at('sidebar-navigation'),
        placement: 'right',
        highlightPadding: 0,
      },
      {
        id: 'search',
        title: 'Search for anything',
        description: 'Find pages, tasks, workflows, apps and connectors from one place.',
        hint: `Press ${formatShortcutLabel('mod+K')} from any screen.`,
        targetSelector: at('sidebar-search'),
        placement: 'right',
        highlightPadding: 2,
      },
      {
        id: 'agents',
        title: 'Agents do the work',
        description:
          'An agent is an AI model that you connect: one that runs on this machine, or a hosted one.',
        targetSelector: at('nav-agents'),
      },
      {
        id: 'progress',
        title: 'Your next steps',
        description: 'What is still worth a look stands here whenever you come back.',
        route: '/home',
        // The checklist goes when everything on it is done, or when the user closes it.
        targetSelector: `${at('dashboard-getting-started-progress')}, ${at('home-intents')}`,
      },
    ],
  },
  {
    id: 'first-ai-assistant',
    title: 'Use the AI assistant',
    description: 'Connect an agent and ask it for help.',
    icon: 'sparkles',
    category: 'ai',
    estimatedDuration: '2 min',
    version: 1,
    startRoute: '/agents',
    steps: [
      {
        id: 'add-agent',
        title: 'Connect an agent',
        description:
          'Add a hosted provider with its API key, or run a private model on this machine.',
        hint: 'Test the agent once, so that Orvane knows what its model can do.',
        route: '/agents',
        targetSelector: at('agents-add'),
      },
      {
        id: 'ask',
        title: 'Ask for what you need',
        description:
          'Write in plain words and attach what helps. An agent reads it and does the work.',
        route: '/assistant',
        targetSelector: at('assistant-composer'),
      },
    ],
  },
  {
    id: 'first-workflow',
    title: 'Automate a task',
    description: 'Turn work that comes back into steps that run by themselves.',
    icon: 'workflow',
    category: 'automation',
    estimatedDuration: '3 min',
    version: 1,
    startRoute: '/workflows',
    steps: [
      {
        id: 'list',
        title: 'Workflows repeat your work',
        description: 'A workflow is a row of steps: AI, data, files, messages and approvals.',
        route: '/workflows',
        targetSelector: at('workflows-list'),
      },
      {
        id: 'create',
        title: 'Build one',
        description:
          'Place the steps yourself, or press Generate beside it, and an agent drafts them from your words.',
        route: '/workflows',
        targetSelector: at('workflows-create'),
      },
      {
        id: 'run',
        title: 'Run it as a task',
        description:
          'Each run is a task that you can follow, pause and repeat, or put on a schedule.',
        route: '/tasks',
        targetSelector: at('tasks-create'),
      },
    ],
  },
  {
    id: 'first-knowledge-rag',
    title: 'Chat with your documents',
    description: 'Get answers that name their sources in your own files.',
    icon: 'book',
    category: 'ai',
    estimatedDuration: '2 min',
    version: 1,
    startRoute: '/knowledge',
    steps: [
      {
        id: 'add',
        title: 'Add documents',
        description: 'Manuals, notes, spreadsheets: they are read and indexed on this machine.',
        route: '/knowledge',
        targetSelector: at('knowledge-add'),
      },
      {
        id: 'ask',
        title: 'Ask them',
        description: 'Every answer shows the passages that it rests on.',
        route: '/knowledge',
        targetSelector: at('knowledge-ask'),
      },
    ],
  },
  {
    id: 'first-marketplace',
    title: 'Explore the marketplace',
    description: 'Install connectors, workflows and templates that others have made.',
    icon: 'store',
    category: 'extensibility',
    estimatedDuration: '1 min',
    version: 1,
    startRoute: '/marketplace',
    steps: [
      {
        id: 'search',
        title: 'Look for what you need',
        description: 'Search by name, or browse by kind.',
        route: '/marketplace',
        targetSelector: at('marketplace-search'),
      },
      {
        id: 'install',
        title: 'Install it',
        description:
          'Open an item to read what it does and what it may reach before you install it.',
        route: '/marketplace',
        targetSelector: at('marketplace-items'),
      },
    ],
  },
  {
    id: 'first-app',
    title: 'Build an app',
    description: 'Give a workflow a form, and anyone can use it.',
    icon: 'layout',
    category: 'extensibility',
    estimatedDuration: '2 min',
    version: 1,
    startRoute: '/apps',
    steps: [
      {
        id: 'list',
        title: 'Apps are forms that work',
        description: 'Fill in a form, and the workflow behind it does the rest.',
        route: '/apps',
        targetSelector: at('apps-list'),
      },
      {
        id: 'create',
        title: 'Make your own',
        description:
          'Put its form together yourself, or press Generate beside it, and an agent drafts it from your words.',
        route: '/apps',
        targetSelector: at('apps-create'),
      },
    ],
  },
  {
    id: 'first-connector',
    title: 'Connect your tools',
    description: 'Let agents and workflows use the services that you work with.',
    icon: 'plug',
    category: 'extensibility',
    estimatedDuration: '2 min',
    version: 1,
    startRoute: '/integrations',
    steps: [
      {
        id: 'list',
        title: 'Connectors',
        description: 'Web services, databases and MCP servers stand here side by side.',
        route: '/integrations',
        targetSelector: at('connectors-list'),
      },
      {
        id: 'add',
        title: 'Add one',
        description: 'Import an API description, or choose a connector from the marketplace.',
        route: '/integrations',
        targetSelector: at('connectors-add'),
      },
    ],
  },
  {
    id: 'first-project',
    title: 'Build a project',
    description: 'From an idea to working software, one checked step at a time.',
    icon: 'layers',
    category: 'projects',
    estimatedDuration: '2 min',
    version: 1,
    startRoute: '/projects',
    steps: [
      {
        id: 'create',
        title: 'Start with an idea',
        description: 'Say what you want to build. Agents plan it and split it into specs.',
        route: '/projects',
        targetSelector: at('projects-create'),
      },
      {
        id: 'checks',
        title: 'Built step by step',
        description: 'Each spec is built, tested and kept as a checkpoint that you can return to.',
        route: '/projects',
      },
    ],
  },
];
