/*
 * Builds the fields and the layout of a form with which people run one Petstore operation. The
 * request fields stand in one common list, filled with sample values, and a logic rule for each
 * entry of PETSTORE_ACTIONS narrows that list to what the chosen operation takes. Fields and rules
 * meet only through ids, those in REQUEST_FIELD_IDS and that of the action select, so both sides
 * have to take them from the same constants.
 */
import type { LogicAction, LogicRule } from '#shared/forms/layout';
import type { AppFormField, FormLayout } from '#shared/records/app';

import { formField } from '../form-field';
import {
  PETSTORE_ACTIONS,
  type PetstoreAction,
  REQUEST_FIELD_IDS,
  type RequestField,
} from './petstore-actions';

/** The name under which people import the sample API. */
const CONNECTOR = 'Swagger Petstore';

/**
 * Shared by the select field and by the condition of each rule. With two different ids, the
 * conditions would look at a field that the form does not have.
 */
const ACTION_FIELD_ID = 'petstore-action';

const PET_SAMPLE = {
  id: 101,
  category: { id: 1, name: 'Dogs' },
  name: 'Orvane',
  photoUrls: ['https://example.com/dog.png'],
  tags: [{ id: 1, name: 'tested' }],
  status: 'available',
};

/**
 * The petId is the id of PET_SAMPLE, so that the sample order refers to the sample pet. Change
 * both together.
 */
const ORDER_SAMPLE = {
  id: 101,
  petId: 101,
  quantity: 1,
  shipDate: '2026-08-24T12:00:00.000Z',
  status: 'placed',
  complete: false,
};

/**
 * Its username and password are also the defaults of the single fields below, so the same user is
 * named whether an operation takes a body or separate inputs.
 */
const USER_SAMPLE = {
  id: 101,
  username: 'orvane-test',
  firstName: 'Orvane',
  lastName: 'Tester',
  email: 'orvane-test@example.com',
  password: 'plum-tide',
  phone: '+966500000000',
  userStatus: 1,
};

/**
 * The second user differs in id and username only. The spread has to come first, or it would put
 * the values of the first user back.
 */
const USERS_SAMPLE = [USER_SAMPLE, { ...USER_SAMPLE, id: 102, username: 'orvane-test-2' }];

/**
 * The key serves twice: it looks up the id of the field, which the rules target, and it is the
 * name under which the workflow reads the value, as in input.params.petId. The facts are spread
 * last, so a caller could also override the section.
 */
const requestField = (
  key: RequestField,
  label: string,
  type: AppFormField['type'],
  facts: Partial<AppFormField>,
) => formField(REQUEST_FIELD_IDS[key], key, label, type, { section: 'request', ...facts });

/**
 * The default is the sample as indented text, not as an object, since people edit it by hand.
 * Without a help text the property is left out altogether instead of being set to undefined.
 */
const jsonField = (
  key: RequestField,
  label: string,
  sample: unknown,
  rows: number,
  helpText?: string,
) =>
  requestField(key, label, 'json', {
    rows,
    defaultValue: JSON.stringify(sample, null, 2),
    ...(helpText && { helpText }),
  });

/**
 * Options and labels of the action select are paired by position, so both are mapped from the same
 * list. The option values are operationIds, because the rules and the branches of the workflow
 * compare with exactly these; the default has to be one of them too. No request field is marked as
 * required here: that depends on the action and is left to the rules.
 */
export const petstoreFields = (): AppFormField[] => [
  formField('petstore-guide', 'petstoreGuide', 'How this test app works', 'notice', {
    section: 'operation',
    helpText:
      'Choose one Swagger Petstore operation. The form shows only the inputs that operation needs, runs it through the imported connector, and returns an inspectable Markdown report.',
  }),
  formField(ACTION_FIELD_ID, 'action', 'Petstore action', 'select', {
    required: true,
    section: 'operation',
    options: PETSTORE_ACTIONS.map(({ operationId }) => operationId),
    optionLabels: PETSTORE_ACTIONS.map(({ label }) => label),
    defaultValue: 'getPetById',
    helpText:
      'Read, write, and delete operations are clearly labelled. Delete actions are pre-authorized only inside this dedicated test workflow.',
  }),
  formField('petstore-connector', 'connectorReference', 'Connector', 'hidden', {
    required: true,
    defaultValue: CONNECTOR,
  }),
  requestField('petId', 'Pet ID', 'number', {
    width: 'half',
    min: 1,
    defaultValue: 1,
    helpText: 'The numeric pet identifier used in the request path.',
  }),
  requestField('petStatus', 'Pet status', 'select', {
    width: 'half',
    options: ['available', 'pending', 'sold'],
    defaultValue: 'available',
  }),
  requestField('tags', 'Tags', 'tags', {
    defaultValue: ['tested'],
    placeholder: 'available, tested',
    helpText: 'Enter a comma-separated tag list accepted by the Petstore endpoint.',
  }),
  requestField('orderId', 'Order ID', 'number', {
    width: 'half',
    min: 1,
    max: 10,
    defaultValue: 1,
  }),
  requestField('username', 'Username', 'text', {
    width: 'half',
    defaultValue: USER_SAMPLE.username,
    placeholder: USER_SAMPLE.username,
  }),
  requestField('password', 'Password', 'password', {
    width: 'half',
    defaultValue: USER_SAMPLE.password,
    placeholder: 'Password',
  }),
  jsonField(
    'petBody',
    'Pet JSON payload',
    PET_SAMPLE,
    12,
    'Edit the complete Pet object sent to addPet or updatePet.',
  ),
  jsonField('orderBody', 'Order JSON payload', ORDER_SAMPLE, 10),
  jsonField('userBody', 'User JSON payload', USER_SAMPLE, 12),
  jsonField('usersBody', 'Users JSON array', USERS_SAMPLE, 14),
];

/**
 * The section ids are the ones that the fields name, so renaming one means changing the fields as
 * well.
 */
export const petstoreLayout = (): FormLayout => ({
  schemaVersion: 2,
  mode: 'default',
  orientation: 'horizontal',
  accentColor: '#0ea5e9',
  spacing: 'comfortable',
  labelPlacement: 'top',
  submitLabel: 'Run Petstore action',
  sections: [
    {
      id: 'operation',
      title: 'Choose an operation',
      description: 'All 20 official Petstore v2 endpoints are available.',
    },
    {
      id: 'request',
      title: 'Request inputs',
      description: 'Only fields used by the selected operation are shown.',
    },
  ],
  rules: PETSTORE_ACTIONS.map(showOnlyInputs),
});

/** Hiding comes first: a field that is hidden after it was required would be optional again. */
function showOnlyInputs({ operationId, label, arguments: args }: PetstoreAction): LogicRule {
  // The arguments map the names that the API uses to keys of the form, and only the keys matter
  // here. An action without arguments gives an empty list, and its rule then hides all request
  // fields.
  const inputs = Object.values(args);
  // The rest of the keys, so that a rule never hides and requires the same field. The cast is
  // needed because Object.keys is typed as returning plain strings.
  const others = (Object.keys(REQUEST_FIELD_IDS) as RequestField[]).filter(
    (key) => !inputs.includes(key),
  );
  // The index starts at 0 for both lists, and the type in front keeps the ids apart:
  // hide-getPetById-0 and require-getPetById-0 can stand in one rule.
  const each = (type: 'hide' | 'require', keys: readonly RequestField[]): LogicAction[] =>
    keys.map((key, index) => ({
      id: `${type}-${operationId}-${index}`,
      type,
      target: 'field',
      targetId: REQUEST_FIELD_IDS[key],
    }));
  return {
    id: `petstore-fields-${operationId}`,
    name: `${label} inputs`,
    enabled: true,
    when: {
      operator: 'and',
      conditions: [
        {
          id: `petstore-is-${operationId}`,
          fieldId: ACTION_FIELD_ID,
          operator: 'equals',
          value: operationId,
        },
      ],
    },
    actions: [...each('hide', others), ...each('require', inputs)],
  };
}
