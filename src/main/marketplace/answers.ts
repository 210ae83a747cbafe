/*
 * Checks what the marketplace answers against Zod schemas and turns it into the values that the
 * program works with. Small schemas for text, counts, types and digests are built into items,
 * pages and downloads, so a change to one reaches wherever it is used. Parsing fills in defaults
 * and drops members that no schema names. A catalogue page passes over items of unknown types,
 * while a download of an unknown type fails.
 */
import { z } from 'zod';

import { MARKETPLACE_ITEM_TYPES } from '#shared/records/marketplace';
import { isRecord } from '#shared/workflow/json-value';

// What the marketplace sends. It may leave out much, and send null for some of it.

const count = z.int().min(0);
const textOrNone = z
  .string()
  .nullish()
  .transform((text) => text ?? '');
const type = z.enum(MARKETPLACE_ITEM_TYPES);
/**
 * Both cases of hex pass, since the installer compares decoded bytes. Exactly 64 digits make 32
 * bytes, and `timingSafeEqual` throws when its buffers differ in length.
 */
const sha256 = z.string().regex(/^[\da-f]{64}$/i, 'is no SHA-256');

const category = z.object({ id: z.string(), name: z.string(), description: textOrNone });

const release = z.object({
  id: z.guid(),
  version: z.string().min(1),
  releaseNotes: textOrNone,
  minimumDesktopVersion: z.string().nullish(),
  forceUpdate: z.boolean().default(false),
  publishedAt: z.string().nullish(),
});

/**
 * A default stands in for a missing member only. Null passes just where a schema is nullish or
 * nullable; elsewhere it fails the item, and the page with it.
 */
const item = z.object({
  id: z.string(),
  name: z.string(),
  description: textOrNone,
  type,
  category: category.nullish(),
  status: z.string().default(''),
  authorId: z.string().nullable().default(null),
  authorName: textOrNone.transform((name) => name.trim() || 'Orvane Community'),
  isOfficial: z.boolean().default(false),
  downloads: z.number().min(0).default(0),
  installations: count.default(0),
  rating: z.number().min(0).default(0),
  packageFormat: z.string().default('legacy'),
  packageVersion: count.default(0),
  contentSha256: sha256.optional(),
  dependencies: z
    .object({ apps: count, workflows: count, forms: count, templates: count })
    .default({ apps: 0, workflows: 0, forms: 0, templates: 0 }),
  requiredSecrets: z.array(z.string()).default([]),
  allowFork: z.boolean().default(true),
  currentRelease: release.nullish(),
});
/** An item as everybody sees it. */
export type CatalogueItem = z.infer<typeof item>;

export const categoriesAnswer = z.array(category);

/** A later marketplace may have types that this version can't install: it shows the rest. */
const isKnown = (value: unknown): boolean =>
  !isRecord(value) || typeof value.type !== 'string' || type.safeParse(value.type).success;

/**
 * Unknown types are filtered out before the strict check, because one failing item fails the whole
 * array. The totals stay as sent, so a page may hold fewer items than they suggest.
 */
export const pageAnswer = z.object({
  content: z
    .array(z.unknown())
    .transform((items) => items.filter(isKnown))
    .pipe(z.array(item)),
  totalElements: count,
  totalPages: count,
  number: count,
  size: z.int().min(1),
});

/** The current release of each item that was asked about. */
export const releasesAnswer = z.array(
  z.object({
    itemId: z.string().min(1),
    currentReleaseId: z.guid(),
    version: z.string().min(1),
    forceUpdate: z.boolean().default(false),
  }),
);

/**
 * The package stays text here because its digest is taken over exactly these characters; the
 * installer parses it only after the digests match.
 */
export const downloadAnswer = z.object({
  itemId: z.string().min(1),
  type,
  releaseId: z.guid().nullish(),
  version: z.string().min(1).optional(),
  minimumDesktopVersion: z.string().nullish(),
  contentSha256: sha256,
  /** The package itself, a JSON document. */
  productContentJson: z.string().min(2).max(5_000_000),
  requiredSecrets: z.array(z.string()).default([]),
  allowFork: z.boolean().default(true),
  forceUpdate: z.boolean().default(false),
});
export type Download = z.infer<typeof downloadAnswer>;

export const submissionAnswer = z.object({ id: z.string().min(1) });

export const releaseAnswer = z.object({
  id: z.string().min(1),
  version: z.string().min(1),
  status: z.string().min(1),
});
