/*
 * Checks the two text functions behind the memory editor: adding a block of guidelines, and
 * merging the user's text with what builds stored meanwhile.
 */
import { withBuildSections, withGuidelines } from './memory-text';

it('adds guidelines after what is written', () => {
  const section = withGuidelines('  ', 'codestyle');
  expect(section).toMatch(/^## 💅 Coding Standards\n- /);
  expect(withGuidelines('Mine.\n\n', 'codestyle')).toBe(`Mine.\n\n${section}`);
});

const read = 'Rules.\n\n## Data\nOld.\n\n## Orders\nBuilt.';

it.each([
  ['nothing', read, 'My rules.\n\n## Data\nOld.'],
  ['a new section', `${read}\n\n## Mail\nNew.`, 'My rules.\n\n## Data\nOld.\n\n## Mail\nNew.'],
  [
    'a section in place of an older one',
    'Rules.\n\n## Orders\nBuilt.\n\n## Data\nNew.',
    'My rules.\n\n## Data\nNew.',
  ],
])('keeps what the user wrote when builds changed %s', (_, stored, saved) => {
  // The user's text has dropped "## Orders" and it stays away even where the store still holds it,
  // because it was already in `read` and so does not count as added.
  expect(withBuildSections('My rules.\n\n## Data\nOld.\n', read, stored)).toBe(saved);
});
