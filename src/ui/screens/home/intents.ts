/*
 * Supplies a fixed list of six starting points as plain data, with no logic of its own. Each entry
 * joins the words shown to the user with the path that the choice leads to. The list and its
 * entries are readonly, so users of it can share the one array.
 */
import type { IconName } from '../../kit/icon/icons';

interface Intent {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  /**
   * Typed by the icon set, so a name that it doesn't have fails to compile.
   */
  readonly icon: IconName;
  /**
   * An absolute path; it has to match a route of the application.
   */
  readonly route: string;
  /**
   * In each entry this equals the id without its `intent-` prefix.
   */
  readonly tone: string;
}

/** What can be done with Orvane, in the words of someone who wants to do it. */
export const primaryIntents: readonly Intent[] = [
  {
    id: 'intent-assistant',
    title: 'Ask AI Assistant',
    description: 'Chat with local or cloud models, brainstorm, and generate code',
    icon: 'sparkles',
    route: '/assistant',
    tone: 'assistant',
  },
  {
    id: 'intent-workflow',
    title: 'Automate a Workflow',
    description: 'Build or run multi-step automations and scheduled pipelines',
    icon: 'workflow',
    route: '/workflows',
    tone: 'workflow',
  },
  {
    id: 'intent-knowledge',
    title: 'Chat with Documents',
    description: 'Ground AI in your private documents, PDFs, and codebase',
    icon: 'book',
    route: '/knowledge',
    tone: 'knowledge',
  },
  {
    id: 'intent-app',
    title: 'Build Custom App',
    description: 'Generate interactive forms and business micro-applications',
    icon: 'apps',
    route: '/apps',
    tone: 'app',
  },
  {
    id: 'intent-integration',
    title: 'Connect Tools & MCP',
    description: 'Integrate external services, tools, and Model Context Protocol servers',
    icon: 'link',
    route: '/integrations',
    tone: 'integration',
  },
  {
    id: 'intent-marketplace',
    title: 'Explore Marketplace',
    description: 'Discover verified community workflows, apps, and extensions',
    icon: 'grid',
    route: '/marketplace',
    tone: 'marketplace',
  },
];
