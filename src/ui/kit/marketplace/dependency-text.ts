import type { MarketplaceItem } from '#shared/records/marketplace';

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
    const count = dependencies[`${noun}s`];
    return count > 0 ? `${count} ${noun}${count === 1 ? '' : 's'}` : [];
  });
  const { some, none } = WORDS[place];
  return parts.length > 0 ? `${some} ${parts.join(', ')}` : none;
}
