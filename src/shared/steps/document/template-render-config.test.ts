/*
 * Pins down how the template list is normalised: unique ids, default result keys and the fallback
 * to a single template.
 */
import { expect, test } from 'vitest';

import {
  normalizeRenderTemplateItems,
  renderTemplateOutputKeys,
} from '#shared/steps/document/template-render-config';

test('tabs get ids of their own and keys by their place', () => {
  const templates = [
    { id: 'a' },
    { id: 'a-2' },
    { id: ' a ' },
    { id: 'a', outputKey: 'x' },
    'text',
    { id: 'é b' },
  ];
  // The third and fourth "a" skip "a-2", which a tab already holds, and get 3 and 4. The text
  // 'text' is no record and is numbered by its place, fifth.
  expect(normalizeRenderTemplateItems({ templates }).map((item) => item.id)).toEqual([
    'a',
    'a-2',
    'a-3',
    'a-4',
    'template-5',
    '-b',
  ]);
  expect(renderTemplateOutputKeys({ templates }).slice(0, 4)).toEqual([
    'renderedTemplate',
    'renderedTemplate2',
    'renderedTemplate3',
    'x',
  ]);
});

test('without tabs the inputs themselves are the one template', () => {
  // The id 'mine' is ignored, and `template` alone keeps its spaces.
  expect(
    normalizeRenderTemplateItems({
      id: 'mine',
      template: ' x ',
      format: ' PDF ',
      outputPath: null,
    }),
  ).toEqual([
    {
      id: 'template-1',
      templateId: '',
      template: ' x ',
      format: 'pdf',
      outputKey: '',
      outputPath: '',
    },
  ]);
});
