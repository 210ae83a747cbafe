/*
 * Describes the wizard in which a user enters the facts of a design document: the fields with
 * their sample values, and the steps they are spread over. Small builders such as text, arrayField
 * and diagramField fix what fields of one kind share, and a function per group of fields calls
 * them. Two agreements hold it together. The section of a field has to equal a section id of the
 * layout, and the key of a field is the path under which LLD_MARKDOWN_TEMPLATE and the workflow
 * read its value.
 */
import type { AppFormField, FormLayout } from '#shared/records/app';
import type { NestedFormField } from '#shared/forms/field';

import { formField } from '../form-field';
import { CHECKLIST } from './lld-template';

/**
 * Fields come in the order of the wizard's steps. The list is built anew on each call, which
 * matters for the sample service, since it carries the current date.
 */
export const lldGeneratorFormFields = (): AppFormField[] => [
  ...documentFields(),
  ...changeRequestFields(),
  ...systemFields(),
  checklistField(),
  ...diagramFields(),
  apiField('services', 'service', 'Services and APIs', 'apis', [exampleService()]),
  ...qualityFields(),
];

/**
 * One section is one step of the wizard, in this order. The ids are repeated as plain strings in
 * the field builders, so the compiler does not notice when one side is renamed alone.
 */
export const lldGeneratorFormLayout = (): FormLayout => ({
  schemaVersion: 2,
  mode: 'stepper',
  orientation: 'horizontal',
  submitLabel: 'Generate LLD',
  sections: [
    {
      id: 'document',
      title: 'Document Info',
      description: 'Title, version, author and reviewer for the document header.',
    },
    {
      id: 'cr',
      title: 'CR Information',
      description:
        'The change request this design belongs to. Fetch pulls a demo title/description.',
    },
    {
      id: 'systems',
      title: 'Affected Systems',
      description: 'Every business function and system this change touches.',
    },
    {
      id: 'checklist',
      title: 'Checklist',
      description: 'Architecture-impact checklist for the backend.',
    },
    {
      id: 'diagrams',
      title: 'Diagrams',
      description:
        'Live-editable Mermaid diagrams. Sequence and API-flow are required; the rest are optional.',
    },
    {
      id: 'apis',
      title: 'APIs',
      description:
        'Every service and endpoint this change adds or modifies. Import from Swagger to save typing.',
    },
    {
      id: 'quality',
      title: 'Patterns, Tests & Risks',
      description:
        'Design patterns used, special test cases to cover, and risks with their mitigations.',
    },
  ],
});

type Width = AppFormField['width'];

/** The placeholder is the first value too, so that the form can be tried as it is. */
function text(
  id: string,
  key: string,
  label: string,
  width: Width,
  required: boolean,
  placeholder: string,
  section: string,
  type: 'text' | 'textarea' | 'email' = 'text',
): AppFormField {
  // Dots in a key group the values: document.title is read as {{ document.title }} in the
  // template. For other types than email the condition yields false, and spreading false adds
  // nothing. For document-developer-email it adds the rule rule-document-developer-email-email
  // with the message "Enter a valid email address for developer email."
  return formField(id, key, label, type, {
    width,
    required,
    placeholder,
    defaultValue: placeholder,
    section,
    helpText: `Saved into workflow data as ${key}.`,
    ...(type === 'email' && {
      validation: [
        {
          id: `rule-${id}-email`,
          type: 'email',
          message: `Enter a valid email address for ${label.toLowerCase()}.`,
        },
      ],
    }),
  });
}

/**
 * These values fill the title, the table under it and the paragraph that follows in the document.
 * Version, author and developer email take a third of the width each, which makes one full row.
 */
const documentFields = () => [
  text(
    'document-title',
    'document.title',
    'Document title',
    'full',
    true,
    'Low Level Design - New Feature',
    'document',
  ),
  text('document-version', 'document.version', 'Version', 'third', true, '1.0', 'document'),
  text(
    'document-author',
    'document.author',
    'Author',
    'third',
    true,
    'Solution Architect',
    'document',
  ),
  text(
    'document-developer-email',
    'document.developerEmail',
    'Developer email',
    'third',
    true,
    'developer@example.com',
    'document',
    'email',
  ),
  text(
    'document-reviewer',
    'document.reviewer',
    'Reviewer',
    'half',
    false,
    'Architecture board',
    'document',
  ),
  text(
    'document-comment',
    'document.comment',
    'Document comment',
    'full',
    false,
    'Initial LLD draft generated from approved CR data.',
    'document',
    'textarea',
  ),
];

/**
 * The keys cr.title and cr.description are also the targets of the Fetch button, so rename them in
 * both places. The template joins the JIRA base URL and the CR number with a slash of its own, so
 * the base is entered without one at the end: a base ending in /browse becomes
 * /browse/CR-2026-001. Both links are optional, and the template leaves out the line of an empty
 * one.
 */
const changeRequestFields = () => [
  crLookupField(),
  text('cr-title', 'cr.title', 'CR title', 'half', true, 'Short, specific title', 'cr'),
  text(
    'cr-description',
    'cr.description',
    'CR description',
    'full',
    true,
    'Describe the requested change, business context, and expected outcome.',
    'cr',
    'textarea',
  ),
  text(
    'cr-jira',
    'cr.jiraBaseUrl',
    'JIRA base URL',
    'half',
    false,
    'https://jira.example.com/browse',
    'cr',
  ),
  text(
    'cr-figma',
    'cr.figmaLink',
    'Figma design link',
    'half',
    false,
    'https://figma.example.com/file/design-id',
    'cr',
  ),
];

/** Stands for the user's own system of change requests until the address is theirs. */
const MOCK_API = 'jsonplaceholder.typicode.com';

/**
 * The button puts the number now in the field into the URL, so entering 1 requests /posts/1. From
 * the JSON answer, title goes to cr.title and body to cr.description. To use another system,
 * change the URL together with the two response paths; the target keys stay, because the prompt
 * and the document read them.
 */
const crLookupField = () =>
  formField('cr-number', 'cr.number', 'CR number', 'text-with-button', {
    width: 'half',
    required: true,
    placeholder: 'CR-2026-001',
    defaultValue: 'CR-2026-001',
    section: 'cr',
    helpText: `Saved into workflow data as cr.number. The Fetch button demonstrates auto-fill using a public mock API (${MOCK_API}) — enter a plain number from 1-100 (e.g. "1") to see it fill in the title and description below. Point this at your real CR/Jira system later.`,
    httpAction: {
      buttonLabel: 'Fetch CR',
      method: 'GET',
      url: `https://${MOCK_API}/posts/{{ cr.number }}`,
      headers: [],
      params: [],
      body: '',
      responseBindings: [
        { id: 'mock-title', path: 'title', targetKey: 'cr.title' },
        { id: 'mock-description', path: 'body', targetKey: 'cr.description' },
      ],
    },
  });

/**
 * The keys of itemFields are the columns, and each record in defaultValue is one row using the
 * same keys. The types do not tie the two together: a default under a misspelt key compiles but
 * belongs to no column.
 */
function arrayField(
  id: string,
  key: string,
  label: string,
  section: string,
  itemFields: NestedFormField[],
  defaultValue: Record<string, string>[],
): AppFormField {
  return formField(id, key, label, 'array', {
    required: true,
    section,
    itemFields,
    defaultValue,
    helpText: 'Add as many rows as needed. These rows render directly into the LLD table.',
  });
}

/**
 * Here the placeholder is a mere hint, unlike in text, where it is the value too. Sample values of
 * a row come from the defaultValue of its array. No cell is required, so a row may be submitted
 * with gaps.
 */
const itemField = (
  id: string,
  key: string,
  label: string,
  placeholder: string,
  type: 'text' | 'textarea' = 'text',
): NestedFormField => ({ id, key, label, type, required: false, placeholder });

/**
 * Section 2 of the document loops over these rows and reads name, system, type, effectType and
 * comment, so a column added here shows up there only after the template gains it too.
 */
const systemFields = () => [
  arrayField(
    'business-functions',
    // Templates that people have written since read the rows under this key, misspelt as it is.
    'bussinessFunc',
    'Affected systems',
    'systems',
    [
      itemField('bf-name', 'name', 'Business function', 'Customer onboarding'),
      itemField('bf-system', 'system', 'System', 'Core Banking'),
      itemField('bf-type', 'type', 'System type', 'MS / web / mobile / JSF'),
      itemField('bf-effect-type', 'effectType', 'Effect type', 'New / Modified / Deprecated'),
      itemField('bf-comment', 'comment', 'Comment', 'Consumes the new API.', 'textarea'),
    ],
    [
      {
        name: 'Customer onboarding',
        system: 'Core Banking',
        type: 'MS',
        effectType: 'Modified',
        comment: 'Consumes the new API.',
      },
    ],
  ),
];

/**
 * Options and labels come from CHECKLIST, from which the template also builds its rows, so a new
 * entry there reaches both. The value is a map of booleans, and the template asks for
 * checklist.performanceTest and its like one by one. With the two defaults left alone, the
 * document shows two items as Yes and the other ten as No.
 */
const checklistField = () =>
  formField('checklist', 'checklist', 'Architecture checklist', 'multiselect', {
    required: true,
    valueMode: 'boolean-map',
    section: 'checklist',
    options: Object.keys(CHECKLIST),
    optionLabels: Object.values(CHECKLIST),
    defaultValue: ['performanceTest', 'affectsArchitecture'],
    helpText: 'Select the checklist items that are Yes. Unselected items render as No.',
  });

/**
 * Takes the diagram as separate lines, the first of which names its kind. An empty list gives an
 * empty source, thanks to the default for first.
 */
function diagramField(
  id: string,
  key: string,
  label: string,
  required: boolean,
  [first = '', ...others]: readonly string[],
): AppFormField {
  // The lines after the first are indented by two spaces, on top of any indent of their own: in
  // the class diagram, '  +string id' ends up four spaces deep, inside its class.
  const source = [first, ...others.map((line) => `  ${line}`)].join('\n');
  // Optional diagrams start out filled as well, so the user has to clear one to keep its section
  // out of the document.
  return formField(id, key, label, 'diagram', {
    required,
    section: 'diagrams',
    placeholder: source,
    defaultValue: source,
    diagram: {
      engine: 'mermaid',
      outputFormat: 'markdown-image',
      urlTemplate: 'https://mermaid.ink/img/{encoded}',
    },
    helpText: required
      ? `Live-editable Mermaid diagram, saved into workflow data as ${key}.`
      : `Optional — live-editable Mermaid diagram. Leave empty to omit this section from the document. Saved as ${key}.`,
  });
}

/**
 * Sequence and flow are required because the template renders them without a condition. The other
 * four are matched by the last part of their key to OPTIONAL_DIAGRAMS: diagrams.erd belongs to the
 * entry erd. A further optional diagram needs an entry there, or it is collected and not printed.
 */
const diagramFields = () => [
  diagramField('diagrams-sequence', 'diagrams.sequence', 'Sequence diagram', true, [
    'sequenceDiagram',
    'actor User',
    'participant App',
    'participant Service',
    'User->>App: Submit request',
    'App->>Service: Process request',
    'Service-->>App: Response',
  ]),
  diagramField('diagrams-state', 'diagrams.state', 'State machine diagram (optional)', false, [
    'stateDiagram-v2',
    '[*] --> Draft',
    'Draft --> InReview',
    'InReview --> Approved',
    'Approved --> [*]',
  ]),
  diagramField('diagrams-class', 'diagrams.class', 'Class diagram (optional)', false, [
    'classDiagram',
    'class Request {',
    '  +string id',
    '  +submit()',
    '}',
  ]),
  diagramField('diagrams-gantt', 'diagrams.gantt', 'Gantt diagram (optional)', false, [
    'gantt',
    'title Delivery plan',
    'dateFormat YYYY-MM-DD',
    'section Build',
    'Implementation :a1, 2026-01-01, 10d',
  ]),
  diagramField('diagrams-flow', 'diagrams.flow', 'API flow / data model diagram', true, [
    'flowchart TD',
    'A[Request] --> B[Validate]',
    'B --> C[Process]',
    'C --> D[Return response]',
  ]),
  diagramField('diagrams-erd', 'diagrams.erd', 'Entity-relationship diagram (optional)', false, [
    'erDiagram',
    'REQUEST ||--o{ RESPONSE : produces',
  ]),
];

/**
 * The default is a list of services, each holding a list under apis. The template walks both
 * levels, first service, then apis.
 */
const apiField = (id: string, key: string, label: string, section: string, defaultValue: unknown) =>
  formField(id, key, label, 'api', {
    required: true,
    section,
    defaultValue,
    helpText: `Structured service/API catalog saved into workflow data as ${key}. Add a service, then either add API rows by hand or paste a Swagger/OpenAPI URL to import and select endpoints automatically.`,
  });

/**
 * A function and not a constant, so that the date is taken when the form is built. The first ten
 * characters of the ISO string are the day in UTC; half past midnight at UTC+2 therefore still
 * gives the day before. Apart from apiName, which heads the column, the keys of an API are those
 * of API_FACTS in the template.
 */
const exampleService = () => ({
  name: 'example-service',
  apis: [
    {
      date: new Date().toISOString().slice(0, 10),
      designer: 'Solution Architect',
      feature: 'Example feature',
      swaggerSpec: '/swagger/example-service',
      apiName: 'Example endpoint',
      changeType: 'NEW',
      path: '/api/v1/example',
      method: 'POST',
      consumer: 'Digital channels',
      provider: 'example-service',
      requestHeaders: 'Authorization, X-Correlation-ID',
      request: '{ "field": "string" }',
      responseHeaders: 'X-Correlation-ID',
      response: '{ "result": "string" }',
      usedCache: 'No',
      cacheWrite: 'No',
      roles: 'Customer, Operations',
      logic: 'Validate input, process request, persist audit trail.',
    },
  ],
});

/**
 * This text and the three below serve twice each, as the placeholder of a column and as the value
 * in the sample row, so that the two agree.
 */
const PATTERN = 'Prevents cascading failures when a downstream service is unavailable.';
const TEST_CASE = 'Process a request for an active account.';
const RISK = 'Invalid input data causes an incorrect result.';
const MITIGATION = 'Validate source data and add automated contract tests.';

/**
 * Keys such as id, type and description recur across these tables without clashing, because the
 * template reads them inside the loop over their own table. The ids of the fields do carry a
 * prefix, as in tc-id and risk-id, which keeps them distinct.
 */
const qualityFields = () => [
  arrayField(
    'patterns',
    'patterns',
    'Patterns',
    'quality',
    [
      itemField('pattern-name', 'name', 'Pattern name', 'Circuit Breaker'),
      itemField('pattern-complexity', 'complexity', 'Complexity', 'Low / Medium / High'),
      itemField('pattern-description', 'description', 'Description', PATTERN, 'textarea'),
    ],
    [{ name: 'Circuit Breaker', complexity: 'Medium', description: PATTERN }],
  ),
  arrayField(
    'test-cases',
    'testCases',
    'Special test cases',
    'quality',
    [
      itemField('tc-id', 'id', 'ID', 'TC-001'),
      itemField('tc-description', 'description', 'Test case', TEST_CASE, 'textarea'),
    ],
    [
      { id: 'TC-001', description: TEST_CASE },
      { id: 'TC-002', description: 'Reject the request when the account is inactive.' },
    ],
  ),
  arrayField(
    'risks',
    'risks',
    'Risk management',
    'quality',
    [
      itemField('risk-id', 'id', 'ID', 'R-001'),
      itemField('risk-risk', 'risk', 'Risk', RISK, 'textarea'),
      itemField('risk-type', 'type', 'Type', 'Technical / Operational / Business'),
      itemField('risk-impact', 'impact', 'Impact', 'High'),
      itemField('risk-mitigation', 'mitigation', 'Mitigation', MITIGATION, 'textarea'),
    ],
    [{ id: 'R-001', risk: RISK, type: 'Technical', impact: 'High', mitigation: MITIGATION }],
  ),
];
