import type { CommandCenterEntry } from '../../kit/navigation/command-entry';
import { type NavItem, normalizeNavPath } from '../../kit/navigation/navigation-catalog';

/** The pages that the user pinned. A pinned record leaves the page that lists it where it is. */
export function pinnedPages(favorites: readonly CommandCenterEntry[]): ReadonlySet<string> {
  return new Set(
    favorites.filter(({ kind }) => kind === 'navigation').map(({ path }) => normalizeNavPath(path)),
  );
}

/** The menu without some pages. A heading moves on to the first entry that is left of its section. */
export function menuWithout(pages: ReadonlySet<string>, items: readonly NavItem[]): NavItem[] {
  let heading: string | undefined;
  return items.flatMap((item) => {
    heading = item.section ?? heading;
    if (pages.has(item.path)) return [];
    const section = heading;
    heading = undefined;
    return [{ ...item, section }];
  });
}
