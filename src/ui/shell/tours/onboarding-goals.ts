/*
 * Lists the goals offered to a new user, each tying a text and an icon to the tour that leads
 * there. It is plain data without logic, and its order is that of the array. The last goal starts
 * 'getting-started-overview', the same tour whose completion keeps the welcome from opening at
 * start-up.
 */
import type { IconName } from '../../kit/icon/icons';

export interface OnboardingGoal {
  /**
   * Names the goal and not its tour: 'goal-apps' leads to 'first-app'.
   */
  readonly id: string;
  /**
   * The dialog test finds its button by this text, so rewording 'Build an App' means changing the
   * test too.
   */
  readonly title: string;
  readonly description: string;
  /**
   * Limited to the known icon names, so a misspelled one does not compile. The tour's id below is
   * a plain string without that check.
   */
  readonly icon: IconName;
  /** The tour that leads there. */
  readonly tourId: string;
  /**
   * A short mark for a goal that should stand out; without it there is none.
   */
  readonly badge?: string;
}

/** What a new user may want to do first. */
export const ONBOARDING_GOALS: readonly OnboardingGoal[] = [
  {
    id: 'goal-ai',
    title: 'Use AI Assistant',
    description: 'Chat with AI, write code, run workflows, and solve tasks with smart models.',
    icon: 'sparkles',
    tourId: 'first-ai-assistant',
    badge: 'Popular',
  },
  {
    id: 'goal-workflow',
    title: 'Automate a Task',
    description: 'Construct visual multi-step automations and connect AI decision steps.',
    icon: 'workflow',
    tourId: 'first-workflow',
  },
  {
    id: 'goal-knowledge',
    title: 'Chat With My Documents',
    description: 'Index local files and manuals for accurate, grounded search with citations.',
    icon: 'book',
    tourId: 'first-knowledge-rag',
  },
  {
    id: 'goal-marketplace',
    title: 'Explore Marketplace',
    description: 'Discover and install ready-to-use Connectors, Workflows, and Templates.',
    icon: 'store',
    tourId: 'first-marketplace',
  },
  {
    id: 'goal-apps',
    title: 'Build an App',
    description: 'Create custom forms and interactive micro-widgets without complex code.',
    icon: 'layout',
    tourId: 'first-app',
  },
  {
    id: 'goal-connectors',
    title: 'Connect My Tools',
    description: 'Integrate external REST APIs, GitHub, Slack, webhooks, and MCP tools.',
    icon: 'plug',
    tourId: 'first-connector',
  },
  {
    id: 'goal-overview',
    title: 'Explore Orvane',
    description: 'Take a quick 2-minute tour of the workspace, search, and system health.',
    icon: 'compass',
    tourId: 'getting-started-overview',
  },
];
