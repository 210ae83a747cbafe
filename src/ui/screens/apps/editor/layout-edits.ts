import { normalizeFieldKey } from '#shared/forms/drafts/field-key';
import { fieldTypeFacts } from '#shared/forms/field-types';

import type { AppDraft } from './app-draft';
import { copiedField, freeKey } from './fields/field-edits';

type Form = Pick<AppDraft, 'fields' | 'layout'>;
const newId = (): string => crypto.randomUUID();

/** Puts an item of a list, by its id, where another one stands. */
export function reorder(list: { readonly id: string }[], id: string, targetId: string): void {
  const from = list.findIndex((item) => item.id === id);
  const to = list.findIndex((item) => item.id === targetId);
  if (from === -1 || to === -1 || from === to) return;
  list.splice(to, 0, ...list.splice(from, 1));
}

/** The copy has copies of the section's fields, under keys of their own. */
export function duplicateSection({ fields, layout }: Form, id: string): void {
  const index = layout.sections.findIndex((section) => section.id === id);
  const section = layout.sections[index];
  if (!section) return;
  const copy = { ...section, id: newId(), title: `${section.title} (Copy)` };
  layout.sections.splice(index + 1, 0, copy);

  const keys = fields.map(({ key }) => key);
  const copies = fields
    .filter((field) => field.section === id)
    .map((field) => {
      const key = freeKey(normalizeFieldKey(`${field.key} copy`), keys);
      keys.push(key);
      return { ...copiedField(field, key), section: copy.id };
    });
  const last = fields.findLastIndex((field) => field.section === id);
  fields.splice(last + 1, 0, ...copies);
}

/** Shows a field when another one has a value, for the user to go on from. */
export function addLogicRule({ fields, layout }: Form): void {
  const condition = fields.find(({ type }) => fieldTypeFacts(type).family !== 'display');
  if (!condition) return;
  const target = fields.find(({ id }) => id !== condition.id) ?? condition;
  layout.rules.push({
    id: `rule-${newId()}`,
    name: `Rule ${layout.rules.length + 1}`,
    enabled: true,
    when: {
      operator: 'and',
      conditions: [
        { id: `condition-${newId()}`, fieldId: condition.id, operator: 'equals', value: '' },
      ],
    },
    actions: [{ id: `action-${newId()}`, type: 'show', target: 'field', targetId: target.id }],
  });
}

/** Sums the first field into the last, which the user can only read then. */
export function addCalculation({ fields, layout }: Form): void {
  const candidates = fields.filter(
    ({ type }) => !['display', 'hidden'].includes(fieldTypeFacts(type).family),
  );
  const target = candidates.at(-1);
  if (!target) return;
  const source = candidates.find(({ id }) => id !== target.id) ?? target;
  const id = `calculation-${newId()}`;
  layout.calculations.push({
    id,
    name: `Calculation ${layout.calculations.length + 1}`,
    targetFieldId: target.id,
    operation: 'sum',
    sourceFieldIds: [source.id],
    precision: 2,
  });
  target.calculationId = id;
  target.readOnly = true;
}
