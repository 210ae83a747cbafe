/*
 * Fills the designs of the signature and the profile page apps in with sample values and checks
 * the resulting markup. Most tests go through `markup`, which finds a design by its id and renders
 * its body, and then through `readable`, which cuts away head and tags so that plain text can be
 * compared. The title of a page is lost that way and has a test of its own.
 */
import { expect, it } from 'vitest';

import { renderCatalogBody } from '#shared/forms/catalog/body-template';

import { profileSiteBuilderApp } from './profile-site-builder';
import { signatureStudioApp } from './signature-studio';

/**
 * Both apps share one list and `markup` takes the first match, so an id must not occur in both.
 */
const designs = [signatureStudioApp(), profileSiteBuilderApp()].flatMap(
  (app) => app.designs?.items ?? [],
);

/** A design filled in for Ann, whose other values are these. */
function markup(id: string, values: object = {}): string {
  const design = designs.find((each) => each.id === id);
  const person = { fullName: 'Ann', accentColor: '#cc0000', projects: [], skills: [] };
  return renderCatalogBody(design?.body, { ...person, ...values }, design);
}

/** What people read of it. */
const readable = (html: string): string =>
  html
    .replace(/^[^]*<\/head>/, '')
    .replace(/<[^>]+>/g, ' ')
    .replace(/&middot;/g, '·')
    .replace(/(?:\s|&nbsp;)+/g, ' ')
    .trim();

it.each(designs.map(({ id }) => id))('leaves nothing of what is blank in "%s"', (id) => {
  const html = markup(id);
  expect(readable(html)).toBe('Ann');
  // Neither a placeholder nor an empty link, picture, list entry or heading may remain. The space
  // in `<a ` keeps `<aside` from matching.
  expect(html).not.toMatch(/\{\{|<a |<img|<li|<h2/);
  // Some designs colour nothing but the headline, links or section titles, so the accent can be
  // looked for only once such a value is there.
  expect(markup(id, { website: 'https://a.example', headline: 'Pilot' })).toContain('#cc0000');
});

// Mostly pairs around a separator or a word that needs two values: a company without a job title
// shows nothing in 'technical-mono', and both together give "Lead @ Nova". The first row checks
// that what people enter is escaped.
it.each([
  ['classic-column', { jobTitle: 'R&D <lead>', mobile: '1' }, 'Ann R&amp;D &lt;lead&gt; Mobile: 1'],
  ['technical-mono', { company: 'Nova' }, 'Ann'],
  ['technical-mono', { company: 'Nova', jobTitle: 'Lead' }, 'Ann Lead @ Nova'],
  ['executive-card', { department: 'Sales' }, 'Ann'],
  ['executive-card', { department: 'Sales', company: 'Nova' }, 'Ann Nova · Sales'],
  ['corporate-banner', { department: 'Sales' }, 'Ann'],
  ['modern-split', { addressLine: 'Home', disclaimer: 'Secret' }, 'Ann Home Secret'],
  ['one-line', { phone: '1' }, 'Ann · 1'],
  ['resume-sheet', { phone: '1' }, 'Ann · 1'],
  ['resume-sheet', { skills: ['a', 'b'] }, 'Ann Skills a · b'],
  ['editorial', { phone: '1', about: 'One\nTwo' }, 'Ann One Two'],
])('fills "%s" in with %o', (id, values, text) => {
  expect(readable(markup(id, values))).toBe(text);
});

it('keeps the lines of a notice in each signature that has one', () => {
  for (const { id } of signatureStudioApp().designs?.items ?? []) {
    const html = markup(id, { disclaimer: 'Ltd\nRegistered' });
    // The style must sit on the very tag around the notice, as `[^>]*` cannot leave that tag.
    expect(html).toMatch(/white-space:pre-line;[^>]*>Ltd\nRegistered</);
  }
});

it('shows work that has a name, where a design has room for work', () => {
  const url = 'https://a.example';
  // The first entry has an address but no name, so it must not appear. The last has no address, so
  // it appears without a link.
  const projects = [{ summary: 'draft', url }, { name: 'Ledger', url }, { name: 'Tide' }];
  const work = (id: string) => readable(markup(id, { projects }));
  expect(work('editorial')).toBe(`Ann Selected work Ledger ${url} Tide`);
  expect(work('midnight')).toBe('Ann Work Ledger Visit → Tide');
  expect(work('business-card')).toBe('Ann');
});

it('names the page after the person', () => {
  expect(markup('editorial')).toContain('<title>Ann</title>');
  expect(markup('editorial', { headline: 'Pilot' })).toContain('<title>Ann — Pilot</title>');
});
