/*
 * Builds the sections and pages of a form, with ids that are unique within each list. draftForm
 * pairs the results with the drafted entries by index to learn their old names, so neither
 * function may drop or reorder an entry; only the end of a long page list is cut. A section's page
 * is still the draft's own name here, and draftForm resolves it once the pages have their ids.
 */
import { listOf, namesBeside, wordsOf } from '#shared/forms/drafts/draft-values';
import { capitalised, normalizeFieldKey } from '#shared/forms/drafts/field-key';
import type { FormPage, FormSection } from '#shared/forms/layout';
import { oneOf } from '#shared/one-of';
import { recordOf } from '#shared/workflow/json-value';

const MAX_PAGES = 100;
const APPEARANCES = ['plain', 'card', 'notice'] as const;

/** Sections with ids that begin with "sec". Each stands where the given one stood. */
export function uniqueSections(given: unknown, known: readonly string[] = []): FormSection[] {
  // Made once for the whole list, because it remembers the ids that it has given out.
  const unique = namesBeside(known);
  return listOf(given).map((entry, index) => {
    const section = recordOf(entry);
    const { id, title, page, appearance } = section;
    // The id counts before the title: "company_data" gives "companyData" and then
    // "secCompanyData". An id like "___" gives the bare key "field", which turns into "sec".
    const key = normalizeFieldKey(id || title || `section${index + 1}`).replace(/^field/, 'sec');
    return {
      id: unique(id, withPrefix('sec', key)),
      title: wordsOf(title, `Section ${index + 1}`),
      description: wordsOf(section.description),
      page: typeof page === 'string' ? page : null,
      collapsible: section.collapsible === true,
      collapsedByDefault: section.collapsedByDefault === true,
      appearance: oneOf(appearance, APPEARANCES, 'plain'),
    };
  });
}

/** Pages with ids that begin with "page". Each stands where the given one stood. */
export function normalizePages(given: unknown, known: readonly string[] = []): FormPage[] {
  const unique = namesBeside(known);
  return listOf(given, MAX_PAGES).map((entry, index) => {
    const { id, title, description, review } = recordOf(entry);
    return {
      id: unique(id, withPrefix('page', normalizeFieldKey(id || title || `page${index + 1}`))),
      title: wordsOf(title, `Page ${index + 1}`).slice(0, 120),
      description: wordsOf(description).slice(0, 500),
      review: review === true,
    };
  });
}

/**
 * Compares letters and not words, so "intro" becomes "pageIntro", but "second" already begins with
 * "sec" and stays.
 */
const withPrefix = (prefix: string, key: string): string =>
  key.startsWith(prefix) ? key : prefix + capitalised(key);
