/** How pickers and collections offer a template. */
export interface TemplatePresentation {
  readonly collection?: string;
  readonly category?: string;
  readonly tags?: readonly string[];
  /** The picture itself as a data address, or where it is. */
  readonly thumbnail?: string;
  readonly badge?: string;
  readonly sortOrder?: number;
  readonly popularity?: number;
}

const MAX_TAGS = 20;
const MAX_THUMBNAIL_LENGTH = 400_000;

/** What can be used of a presentation from outside, or nothing when that is nothing at all. */
export function normalizeTemplatePresentation(raw: unknown): TemplatePresentation | undefined {
  const given = Object(raw);
  const tags = (Array.isArray(given.tags) ? given.tags : [])
    .flatMap((tag: unknown) => trimmed(tag, 40) ?? [])
    .slice(0, MAX_TAGS);
  const fields = {
    collection: trimmed(given.collection, 120),
    category: trimmed(given.category, 80),
    tags: tags.length > 0 ? tags : undefined,
    thumbnail: wholeThumbnail(given.thumbnail),
    badge: trimmed(given.badge, 30),
    sortOrder: finite(given.sortOrder),
    popularity: finite(given.popularity),
  };
  const usable = Object.entries(fields).filter(([, value]) => value !== undefined);
  return usable.length > 0 ? Object.fromEntries(usable) : undefined;
}

const trimmed = (value: unknown, length: number) =>
  typeof value === 'string' ? value.trim().slice(0, length) || undefined : undefined;

/** A part of a picture shows nothing. */
const wholeThumbnail = (value: unknown) => {
  const thumbnail = trimmed(value, Infinity);
  return thumbnail && thumbnail.length <= MAX_THUMBNAIL_LENGTH ? thumbnail : undefined;
};

const finite = (value: unknown) => (Number.isFinite(value) ? Number(value) : undefined);
