/*
 * Puts the dependency counts of an item into one phrase, worded for a card or a dialog.
 */
import type { MarketplaceItem } from '#shared/records/marketplace';
import { counted } from '#shared/text/counted';

const WORDS = {
  card: { some: 'Package includes', none: 'Standalone item' },
  dialog: { some: 'Includes', none: 'Standalone asset bundle' },
};

/** What comes with an item: "Package includes 2 workflows, 1 form". */
export function dependencyText(
  { dependencies }: Pick<MarketplaceItem, 'dependencies'>,
  place: keyof typeof WORDS,
): string {
  const parts = (['app', 'workflow', 'form', 'template'] as const).flatMap((noun) => {
    // The key is the noun with an "s", so "app" reads `apps`. For a count of 0, `flatMap` drops
    // the empty array.
    const count = dependencies[`${noun}s`];
    return count > 0 ? counted(count, noun) : [];
  });
  const { some, none } = WORDS[place];
  return parts.length > 0 ? `${some} ${parts.join(', ')}` : none;
}
