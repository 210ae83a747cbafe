/*
 * Keeps a catalogue of published items in memory and answers the calls to browse, download, submit
 * and update them. An item holds one release, the current one: add makes both together, and
 * release puts a new one in its place. Browsing and downloading need no account, while submitting,
 * publishing a release and reporting an installation go through accounts.of first. Tests fill the
 * same catalogue through add and release, and can look at items and events. Replies are plain
 * JSON, without the envelope that data adds.
 */
import { createHash, randomUUID } from 'node:crypto';

import type { Accounts } from './accounts';
import { json, Refusal, type Area, type CloudRequest } from './area';

export interface PublishedItem {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly type: string;
  readonly categoryId: string | null;
  readonly authorId: string | null;
  readonly authorName: string | null;
  readonly isOfficial: boolean;
  readonly requiredSecrets: readonly string[];
  readonly createdAt: number;
  /**
   * Goes up with each reported install that succeeded, and decides the popular order.
   */
  installations: number;
  /**
   * Replaced as a whole; the release before it is not kept.
   */
  release: PublishedRelease;
}

export interface PublishedRelease {
  readonly id: string;
  readonly version: string;
  readonly releaseNotes: string | null;
  readonly minimumDesktopVersion: string | null;
  /**
   * Kept as text, because the digest is taken over exactly this string.
   */
  readonly productContentJson: string;
  readonly allowFork: boolean;
  readonly forceUpdate: boolean;
  readonly publishedAt: string;
}

/**
 * At least a name, a type and the content; the rest has defaults. An id can be given through the
 * release fields but is ignored, as item and release each get a fresh one.
 */
type NewItem = Pick<PublishedItem, 'name' | 'type'> &
  Partial<Omit<PublishedItem, 'id' | 'release'>> &
  Pick<PublishedRelease, 'productContentJson'> &
  Partial<PublishedRelease>;

export interface Marketplace extends Area {
  readonly items: ReadonlyMap<string, PublishedItem>;
  /** What installations told about themselves. */
  readonly events: readonly Readonly<Record<string, unknown>>[];
  /** Puts an item into the catalogue. */
  add(item: NewItem): PublishedItem;
  /** Puts a new version of it there. */
  release(itemId: string, next: Partial<PublishedRelease>): PublishedRelease;
}

const CATEGORIES = ['Business', 'Development', 'Documents'].map((name, index) => ({
  id: `00000000-0000-4000-8000-00000000000${index + 1}`,
  name,
  description: null,
}));

/** What people published for others to install. It is approved at once, which takes days elsewhere. */
export function createMarketplace(accounts: Accounts): Marketplace {
  const items = new Map<string, PublishedItem>();
  const events: Record<string, unknown>[] = [];

  const add: Marketplace['add'] = (item) => {
    const id = randomUUID();
    // Fields are picked one by one, so that null or undefined from a request body falls back to a
    // default where there is one.
    const published = {
      id,
      name: item.name,
      description: item.description ?? '',
      type: item.type,
      categoryId: item.categoryId ?? null,
      authorId: item.authorId ?? null,
      authorName: item.authorName ?? null,
      isOfficial: item.isOfficial ?? false,
      requiredSecrets: item.requiredSecrets ?? [],
      createdAt: Date.now(),
      installations: item.installations ?? 0,
      release: releaseOf(item),
    };
    items.set(id, published);
    return published;
  };
  const release: Marketplace['release'] = (itemId, next) => {
    const item = items.get(itemId);
    if (!item) throw new Refusal(404, 'This item is not in the marketplace.');
    // What next leaves out carries over: with only the version 1.1.0 given, content, notes and
    // flags stay. A key that is present but undefined hides the old value, and releaseOf then
    // fills in its default. The id and the time of publishing are new in any case.
    item.release = releaseOf({ ...item.release, ...next });
    return item.release;
  };
  const itemOf = ({ params }: CloudRequest): PublishedItem => {
    const item = items.get(params['item'] ?? '');
    if (!item) throw new Refusal(404, 'This item is not in the marketplace.');
    return item;
  };

  return {
    items,
    events,
    add,
    release,
    routes: {
      'GET /api/v1/marketplace/categories': () => json(CATEGORIES),

      'GET /api/v1/marketplace/items': ({ url }) => {
        const asked = Object.fromEntries(url.searchParams);
        const [page, size] = [Number(asked['page']), Number(asked['size'])];
        const text = asked['query']?.toLowerCase() ?? '';
        // A type or category that was not asked for is compared with the item's own and lets it
        // pass, and an empty text is found in every item. Any publisher other than official means
        // items that are not official. A missing or unknown sort falls back to installations.
        const found = [...items.values()]
          .filter(({ type }) => type === (asked['type'] ?? type))
          .filter(({ categoryId }) => categoryId === (asked['categoryId'] ?? categoryId))
          .filter(
            ({ isOfficial }) =>
              !asked['publisher'] || isOfficial === (asked['publisher'] === 'official'),
          )
          .filter(({ name, description }) => `${name} ${description}`.toLowerCase().includes(text))
          .toSorted(ORDERS[asked['sort'] ?? 'popular'] ?? byInstallations);
        // Pages count from 0: page 1 with size 20 takes the finds from 20 up to 39, and 45 finds
        // make 3 pages. The totals count all finds, not just this page.
        return json({
          content: found.slice(page * size, (page + 1) * size).map(listed),
          totalElements: found.length,
          totalPages: Math.ceil(found.length / size),
          number: page,
          size,
        });
      },

      'GET /api/v1/marketplace/items/releases-status': ({ url }) =>
        json(
          url.searchParams.getAll('itemIds').flatMap((itemId) => {
            // An id that the catalogue does not have is left out, so the answer can be shorter
            // than the list asked for, and one removed item does not fail the call.
            const current = items.get(itemId)?.release;
            if (!current) return [];
            const { id: currentReleaseId, version, forceUpdate } = current;
            return [{ itemId, currentReleaseId, version, forceUpdate }];
          }),
        ),

      'GET /api/v1/marketplace/items/:item/download': (request) => {
        const { id: itemId, type, requiredSecrets, release: current } = itemOf(request);
        // Item and release both have an id. Renaming them keeps them apart in the flat reply,
        // which has itemId and releaseId but no plain id.
        const { id: releaseId, ...rest } = current;
        return json({
          ...rest,
          itemId,
          type,
          releaseId,
          requiredSecrets,
          contentSha256: digestOf(current),
        });
      },

      'POST /api/v1/marketplace/items/:item/installation-events': (request) => {
        // Called only for its refusal, which has to come before anything is counted or recorded.
        accounts.of(request);
        const item = itemOf(request);
        const { operation, status } = request.body;
        // Other operations and failed installs are still recorded as events, but leave the count
        // alone.
        if (operation === 'INSTALL' && status === 'SUCCEEDED') item.installations += 1;
        events.push(request.body);
        return json({});
      },

      'POST /api/v1/marketplace/submit': (request) => {
        const { email, displayName } = accounts.of(request);
        const { name, description, type, categoryId, productContentJson, allowFork } = request.body;
        // The e-mail becomes the authorId, by which the releases route recognises the author
        // later.
        const { id } = add({
          name,
          description,
          type,
          categoryId,
          productContentJson,
          allowFork,
          authorId: email,
          authorName: displayName,
        });
        return json({ id, status: 'APPROVED' });
      },

      'POST /api/v1/marketplace/items/:item/releases': (request) => {
        const { email } = accounts.of(request);
        const item = itemOf(request);
        // An item added without an authorId has null here, so nobody can publish a release of it
        // through this route.
        if (item.authorId !== email) throw new Refusal(403, 'This item belongs to somebody else.');
        const { version, releaseNotes, productContentJson, allowFork, forceUpdate } = request.body;
        // These keys are passed even when the body lacks them, so they get defaults instead of the
        // old values. The minimumDesktopVersion is not passed and carries over.
        const { id } = release(item.id, {
          version,
          releaseNotes,
          productContentJson,
          allowFork,
          forceUpdate,
        });
        return json({ id, version, status: 'APPROVED' });
      },
    },
  };
}

const releaseOf = (given: Partial<PublishedRelease>): PublishedRelease => ({
  id: randomUUID(),
  version: given.version ?? '1.0.0',
  releaseNotes: given.releaseNotes ?? null,
  minimumDesktopVersion: given.minimumDesktopVersion ?? null,
  productContentJson: given.productContentJson ?? '{}',
  allowFork: given.allowFork ?? true,
  forceUpdate: given.forceUpdate ?? false,
  publishedAt: new Date().toISOString(),
});

/**
 * Used for the list and the download alike, so both show the same digest while the release stays
 * the same.
 */
const digestOf = ({ productContentJson }: Pick<PublishedRelease, 'productContentJson'>): string =>
  createHash('sha256').update(productContentJson).digest('hex');

/** An item as the catalogue shows it. */
function listed({ categoryId, release, ...item }: PublishedItem) {
  // Takes the content out, so that the list carries only its digest, and moves allowFork up to the
  // item.
  const { allowFork, productContentJson, ...currentRelease } = release;
  return {
    ...item,
    category: CATEGORIES.find(({ id }) => id === categoryId) ?? null,
    status: 'APPROVED',
    downloads: item.installations,
    rating: 0,
    contentSha256: digestOf({ productContentJson }),
    allowFork,
    currentRelease,
  };
}

/**
 * Puts the larger count first: 5 against 2 gives 2 - 5 = -3, so the item with 5 comes before the
 * other.
 */
const byInstallations = (one: PublishedItem, other: PublishedItem) =>
  other.installations - one.installations;

const ORDERS: Readonly<Record<string, typeof byInstallations>> = {
  popular: byInstallations,
  // Items made in the same millisecond compare as equal and keep the order in which they were
  // added, since the sort is stable.
  newest: (one, other) => other.createdAt - one.createdAt,
  name: (one, other) => one.name.localeCompare(other.name),
};
