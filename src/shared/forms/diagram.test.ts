/*
 * Checks how a diagram field's value travels from the form to a run and into Markdown, and how a
 * drawing service's address is built. A form keeps the source as text, with a marker in front when
 * the diagram is left out, while a run gets an object made from it. The tests turn one into the
 * other and back to show that the source and the choice survive.
 */
import { expect, test } from 'vitest';

import { diagramLink, diagramSource, diagramValue, isDiagramIncluded } from '#shared/forms/diagram';
import { reviewText, submittedValue } from '#shared/forms/field-value';
import { field } from '#shared/forms/form.fixture';
import { diagramToMarkdown } from '#shared/templates/diagram-markdown';

/**
 * The brackets would break the alt text of a Markdown image, so the last test expects them gone
 * from it.
 */
const flow = field('flow', { type: 'diagram', label: 'The [flow]' });

test('a diagram keeps its source and whether it is left out', () => {
  const out = diagramValue('A --> B', false);
  expect([diagramSource(out), isDiagramIncluded(out)]).toEqual(['A --> B', false]);
  // The old marker is stripped before a new value is built, so switching back and forth never
  // stacks markers.
  expect(diagramValue(out, true)).toBe('A --> B');
  expect(reviewText(flow, out)).toBe('Left out of the document');
  // A run that is repeated gives back what it got.
  expect(diagramValue(submittedValue(flow, out), false)).toBe(out);
  expect(diagramToMarkdown(submittedValue(flow, out))).toBe('');
  // A required diagram can't be left out, so the marker in the value is overruled.
  expect(submittedValue({ ...flow, required: true }, out)).toMatchObject({ included: true });
  expect(submittedValue(flow, ' ')).toBeNull();
});

const uml = (urlTemplate?: string, outputFormat?: 'plain-link') =>
  field('f', {
    type: 'diagram',
    label: 'F',
    diagram: { engine: 'pictrove', urlTemplate, outputFormat },
  });

// 'A>B' is the bytes 41, 3e and 42, hence `~h413e42`. With no address, or one that isn't http or
// https, there is no link, and the source is written as a fenced block.
test.each([
  [uml('https://draw.example.com/svg/{encoded}'), '![F](https://draw.example.com/svg/~h413e42)'],
  [uml('https://draw.example.com/{encoded}', 'plain-link'), 'https://draw.example.com/~h413e42'],
  [uml(), '```plantuml\nA>B\n```'],
  [uml('javascript:alert(1)//{encoded}'), '```plantuml\nA>B\n```'],
])('embeds the diagram of %o', (drawn, markdown) => {
  expect(submittedValue(drawn, 'A>B')).toMatchObject({ markdown });
});

test('Mermaid has a service of its own, unless the field names another', () => {
  // No address is set here, so the link comes from the built-in Mermaid service.
  expect(diagramLink({ engine: 'mermaid' }, 'A')).toMatch(/^https:\/\/mermaid\.ink\/img\/\w+/);
  expect(submittedValue(flow, 'A')).toMatchObject({
    markdown: expect.stringMatching(/^!\[The flow\]/),
  });
});
