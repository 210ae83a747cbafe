/**
 * Holds the Markdown template of the design document and the label tables from which its
 * repetitive parts are generated. Filling happens twice: while the module loads, lines writes one
 * row or section per table entry into the text, and the double-braced expressions that remain are
 * resolved with the form values when a document is rendered. The keys of the tables are therefore
 * names of form values, and the texts beside them are what the reader sees. The checklist entries
 * also supply the options of the form.
 */
export const CHECKLIST = {
  newChannel: 'New channel',
  newMicroservice: 'New microservice',
  newDatabase: 'New database',
  newTechnology: 'New technology',
  newLibrary: 'New library',
  newPattern: 'New pattern',
  needsDowntime: 'Needs downtime',
  forceUpdate: 'Forces users to update',
  performanceTest: 'Performance test needed',
  newDeploymentStrategy: 'New deployment strategy',
  hwResize: 'Hardware has to be resized',
  affectsArchitecture: 'Affects the architecture',
};

/**
 * One row per entry, in this order, with a column per API. With two APIs the entry method becomes
 * | **Method** | GET | POST |. The name of the API is absent because it stands in the header row.
 * Cells pass through escapeNewlines, since a line break would end the table row.
 */
const API_FACTS = {
  method: 'Method',
  path: 'Path',
  changeType: 'Change',
  feature: 'Feature',
  consumer: 'Consumer',
  provider: 'Provider',
  roles: 'Roles',
  requestHeaders: 'Request headers',
  request: 'Request',
  responseHeaders: 'Response headers',
  response: 'Response',
  logic: 'Logic',
  usedCache: 'Reads a cache',
  cacheWrite: 'Writes a cache',
  swaggerSpec: 'Specification',
  designer: 'Designer',
  date: 'Date',
};

/**
 * Each entry becomes a heading and a diagram inside one condition, so an empty diagram leaves no
 * bare heading behind.
 */
const OPTIONAL_DIAGRAMS = {
  state: 'States',
  class: 'Classes',
  erd: 'Entities and their relations',
  gantt: 'Delivery plan',
};

/**
 * Has to stand above the template, which calls it while the module loads; a const cannot be read
 * before its declaration has run.
 */
const lines = (
  facts: Readonly<Record<string, string>>,
  line: (key: string, label: string) => string,
) =>
  Object.entries(facts)
    .map(([key, label]) => line(key, label))
    .join('\n');

/** An API is a column: its many facts would fit no page side by side. */
export const LLD_MARKDOWN_TEMPLATE = `# {{ document.title }}

| Version | Author | Reviewer | Developer | Date |
| --- | --- | --- | --- | --- |
| {{ document.version }} | {{ document.author }} | {{ document.reviewer }} | {{ document.developerEmail }} | {{ today }} |

{{ document.comment }}

## 1. Change request

**{{ cr.number }} – {{ cr.title }}**

{{ results.draftDescription }}

{{#if cr.jiraBaseUrl}}- Change request: <{{ cr.jiraBaseUrl }}/{{ cr.number }}>
{{/if}}{{#if cr.figmaLink}}- Design: <{{ cr.figmaLink }}>
{{/if}}

## 2. Affected systems

| Business function | System | Type | Effect | Comment |
| --- | --- | --- | --- | --- |
{{#each bussinessFunc}}| {{ escapeNewlines name }} | {{ escapeNewlines system }} | {{ escapeNewlines type }} | {{ escapeNewlines effectType }} | {{ escapeNewlines comment }} |
{{/each}}

## 3. Architecture checklist

| Question | Answer |
| --- | --- |
${lines(CHECKLIST, (key, label) => `| ${label} | {{ formatBoolean checklist.${key} }} |`)}

## 4. Design

### Sequence

{{ diagramToMarkdown diagrams.sequence }}

### API flow and data

{{ diagramToMarkdown diagrams.flow }}

${lines(
  OPTIONAL_DIAGRAMS,
  (key, label) => `{{#if diagrams.${key}}}### ${label}

{{ diagramToMarkdown diagrams.${key} }}

{{/if}}`,
)}

### Patterns

| Pattern | Complexity | Description |
| --- | --- | --- |
{{#each patterns}}| {{ escapeNewlines name }} | {{ escapeNewlines complexity }} | {{ escapeNewlines description }} |
{{/each}}

## 5. Services and APIs

{{#each service}}### {{ name }}

| |{{#each apis}} {{ escapeNewlines apiName }} |{{/each}}
| --- |{{#each apis}} --- |{{/each}}
${lines(API_FACTS, (key, label) => `| **${label}** |{{#each apis}} {{ escapeNewlines ${key} }} |{{/each}}`)}

{{/each}}

## 6. Special test cases

| ID | Test case |
| --- | --- |
{{#each testCases}}| {{ escapeNewlines id }} | {{ escapeNewlines description }} |
{{/each}}

## 7. Risks

| ID | Risk | Type | Impact | Mitigation |
| --- | --- | --- | --- | --- |
{{#each risks}}| {{ escapeNewlines id }} | {{ escapeNewlines risk }} | {{ escapeNewlines type }} | {{ escapeNewlines impact }} | {{ escapeNewlines mitigation }} |
{{/each}}
`;
