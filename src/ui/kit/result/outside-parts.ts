/** What a page names as part of itself: pictures, styles, fonts. Links are none. */
const OUTSIDE_PART =
  /(?:\b(?:src|srcset|poster|background)\s*=\s*["']?|\burl\(\s*["']?|@import\s+["']|<(?:link|image|use)\b[^>]*?\bhref\s*=\s*["']?)\s*(?:https?:)?\/\/[^"'>)]*/gi;

/** The places of a page that load something from the web. */
export const outsideParts = (html: string): string[] => html.match(OUTSIDE_PART) ?? [];
