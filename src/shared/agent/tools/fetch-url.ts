/*
 * Declares the action that reads a page, which is classed as exploring and sets no approval of its
 * own.
 */
import { agentTool } from '../agent-tool';
import { shorten, truncate } from '../texts';

export const fetchUrl = agentTool({
  fields: ['url'],
  effect: 'explores',
  isForFiles: false,
  offered: 'usually',
  label: 'Fetch URLs',
  icon: 'globe',
  forModel:
    '{"action":"fetch_url","url":"https://…"} reads a page. Use it also to check a service that you started, at its http://localhost:<port> address.',
  title: ({ url = '' }) => `Fetch ${truncate(url, 100)}`,
  describe: ({ url }) => `fetching URL "${shorten(url)}"`,
  // The full address counts here, although the texts above show a cut one.
  sameAs: ({ url }) => [url],
});
