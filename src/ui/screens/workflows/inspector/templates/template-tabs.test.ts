/*
 * Checks how tabs are added to, removed from and edited in a TEMPLATE_RENDER step. The helpers
 * build a step from given tabs; each case then calls one function and looks at the same step
 * object again, because the functions change it in place.
 */
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { addTemplateTab, removeTemplateTab, setTemplateField } from './template-tabs';

const tab = (id: string, more = {}) => ({
  id,
  templateId: '',
  template: '',
  format: 'markdown',
  outputKey: id,
  outputPath: '',
  ...more,
});
const render = (...templates: object[]) => sampleStep('a', 'TEMPLATE_RENDER', { templates });
/**
 * Wrapping and flattening gives a list whether the input holds many tabs, a single value or none.
 */
const idsOf = ({ inputs }: ReturnType<typeof render>) =>
  [inputs['templates']].flat().map((item) => Object(item).id);

it('numbers a new tab past those that exist', () => {
  const step = render(tab('template-1'), tab('template-3'));
  // Two tabs exist, but counting them would give 3, which is taken; the new number goes past 3,
  // and the gap at 2 stays.
  expect(addTemplateTab(sampleWorkflow([step]), 'a')).toBe('template-4');
  expect(idsOf(step)).toEqual(['template-1', 'template-3', 'template-4']);
});

it('has room for 20 tabs, and always keeps one', () => {
  const full = render(...Array.from({ length: 20 }, (_, index) => tab(`template-${index + 1}`)));
  expect(addTemplateTab(sampleWorkflow([full]), 'a')).toBeUndefined();
  const single = render(tab('template-1'));
  removeTemplateTab(single, 'template-1');
  expect(idsOf(single)).toEqual(['template-1']);
});

it('takes the format of a saved template', () => {
  const step = render(tab('template-1'));
  const saved = {
    id: 't',
    name: 'Letter',
    description: '',
    enabled: true,
    template: { format: 'html' as const, content: '' },
    createdAt: '',
    updatedAt: '',
  };
  setTemplateField(step, 'template-1', 'templateId', 't', [saved]);
  // The saved html replaces markdown, while the tab's other fields stay as they were.
  expect(step.inputs['templates']).toEqual([
    tab('template-1', { templateId: 't', format: 'html' }),
  ]);
});

it('turns the single template of an older step into a tab once it is edited', () => {
  const step = sampleStep('a', 'TEMPLATE_RENDER', { template: 'Hello', outputKey: 'letter' });
  setTemplateField(step, 'template-1', 'template', 'Hello there');
  // The step has no list at first, yet template-1 already addresses its single text, and its
  // outputKey moves along.
  expect(step.inputs).toEqual({
    templates: [tab('template-1', { template: 'Hello there', outputKey: 'letter', format: '' })],
  });
});
