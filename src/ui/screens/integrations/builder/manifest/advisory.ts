/*
 * Reads a published advisory into form values and writes a form back into the manifest's
 * advisories. Saving collects the ids of the other entries, lets advisoryOf check the form and
 * build the entry, and only then assigns the new list. The first fault is thrown as a sentence for
 * the user. The formats of ids and versions come from field-rules, which takes them from the
 * manifest schema, so form and schema agree on them.
 */
import { plainText, recordOf } from '#shared/workflow/json-value';

import { isAdvisoryId, isVersion } from './field-rules';
import { changeManifest, listOf, withEntry } from './manifest-text';
import { checkPublicHttpsAddress } from './public-address';
import { wordsOf } from './sign-in';

export const ADVISORY_SEVERITIES = ['low', 'moderate', 'high', 'critical'] as const;

export interface AdvisoryForm {
  readonly id: string;
  readonly severity: (typeof ADVISORY_SEVERITIES)[number];
  /** One on each line; "*" for all. */
  readonly affectedVersions: string;
  /**
   * Blank when there is no fix to name; the field is then left out of the manifest.
   */
  readonly fixedVersion: string;
  readonly summary: string;
  readonly url: string;
}

const MAX_ADVISORIES = 100;

/**
 * Without an entry this gives a blank form. A severity outside the list reads as "moderate", so
 * the form has a valid choice to show.
 */
export function advisoryToForm(entry: unknown): AdvisoryForm {
  const advisory = recordOf(entry);
  return {
    id: plainText(advisory['id']),
    severity: ADVISORY_SEVERITIES.find((each) => each === advisory['severity']) ?? 'moderate',
    affectedVersions: listOf(advisory['affectedVersions']).map(plainText).join('\n'),
    fixedVersion: plainText(advisory['fixedVersion']),
    summary: plainText(advisory['summary']),
    url: plainText(advisory['url']),
  };
}

/** Changes the advisory at `index`, or adds one. */
export const applyAdvisoryForm = (text: string, form: AdvisoryForm, index: number | null): string =>
  changeManifest(text, (manifest) => {
    const advisories = listOf(manifest['advisories']);
    if (index !== null && !(index in advisories)) {
      throw new Error('That advisory no longer exists.');
    }
    // The entry being changed is left out, so it may keep its id.
    const others = advisories.filter((_, position) => position !== index);
    const ids = new Set(others.map((other) => plainText(recordOf(other)['id'])));
    const after = withEntry(advisories, index, advisoryOf(form, ids));
    // Counted after the entry is in place, so changing one of 100 advisories passes and adding
    // another fails.
    if (after.length > MAX_ADVISORIES) {
      throw new Error(`A connector may publish at most ${MAX_ADVISORIES} advisories.`);
    }
    manifest['advisories'] = after;
  });

function advisoryOf(form: AdvisoryForm, taken: ReadonlySet<string>) {
  const id = form.id.trim();
  const summary = form.summary.trim();
  const fixedVersion = form.fixedVersion.trim();
  const url = form.url.trim();
  if (!id) {
    throw new Error('Give the advisory an identifier, such as the CVE or your own tracking id.');
  }
  if (!isAdvisoryId(id)) {
    throw new Error(
      'An advisory identifier may use letters, numbers, dots, dashes and underscores only.',
    );
  }
  if (taken.has(id)) throw new Error(`An advisory with the id "${id}" is already published.`);
  if (!summary) {
    throw new Error(
      'Say what the problem is — this is what people see when they are told to stop using the connector.',
    );
  }
  // Splits at blanks as well as line breaks and drops repeats: "0.9.0 0.9.0" gives one version.
  const affectedVersions = wordsOf(form.affectedVersions);
  if (affectedVersions.length === 0) {
    throw new Error('List the affected versions, or "*" if every version is affected.');
  }
  // The star is let through first because it is not a version. The first other word that fails is
  // named in the message, as "1" would be.
  const unknown = affectedVersions.find((version) => version !== '*' && !isVersion(version));
  if (unknown) {
    throw new Error(`"${unknown}" is not a version number like 1.2.3, or "*" for all versions.`);
  }
  if (fixedVersion && !isVersion(fixedVersion)) {
    throw new Error(`"${fixedVersion}" is not a version number like 1.2.3.`);
  }
  if (url) checkPublicHttpsAddress(url, 'The advisory link');
  // Spreading an empty string adds nothing, so a blank fixed version or link is absent from the
  // entry, not stored as an empty text.
  return {
    id,
    severity: form.severity,
    affectedVersions,
    ...(fixedVersion && { fixedVersion }),
    summary,
    ...(url && { url }),
  };
}
