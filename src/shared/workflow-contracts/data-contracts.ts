/*
 * Declares the steps that read, change, check and present data, from database rows to exported
 * documents. The database steps share one builder, while the others are written out, and all of
 * them end up in a single object when the module loads. The sample inputs form chains through
 * result names: STRUCTURED_EXTRACT declares extractedData, DATA_VALIDATE reads
 * results.extractedData, and TABLE_TRANSFORM reads its items. In the same way TEMPLATE_RENDER
 * declares renderedTemplate, which DOCUMENT_EXPORT takes as its source. Renaming an output in one
 * contract leaves the samples of the next pointing at a name that is no longer declared.
 */
import type { StepType } from '#shared/step-types';
import type { StepContract } from '#shared/workflow-contracts/step-contract';

/** The five operations on a database connection take and give the same. */
export function databaseContract(
  type: StepType,
  title: string,
  description: string,
  key: string,
): StepContract {
  // The key serves both as the outputKey input and as the stem of six output names. With
  // 'databaseFetch' these are databaseFetch, databaseFetchRows, databaseFetchFirst,
  // databaseFetchColumns, databaseFetchCount and databaseFetchAffected. The names are fixed when
  // the function runs: giving the returned contract another outputKey later does not rename its
  // outputs. Count is about rows returned and Affected about rows changed, so they are not
  // interchangeable. Just connectionId is required; table is offered but may be left out. A change
  // to this list reaches all the database steps at once.
  return {
    type,
    title,
    category: 'data',
    description,
    inputs: { connectionId: '', table: '', outputKey: key },
    requiredInputs: ['connectionId'],
    outputs: [
      {
        key,
        type: 'object',
        description: 'Normalised database operation result and metadata',
      },
      {
        key: `${key}Rows`,
        type: 'array',
        description: 'Returned rows, ready for rendering or transformation',
      },
      { key: `${key}First`, type: 'object', description: 'First returned row, or null' },
      { key: `${key}Columns`, type: 'array', description: 'Detected returned column names' },
      { key: `${key}Count`, type: 'number', description: 'Number of rows returned' },
      { key: `${key}Affected`, type: 'number', description: 'Number of rows changed' },
    ],
  };
}

/**
 * The database entries have the declared type StepContract, so their literal keys are not kept in
 * the type as they may be for entries written in place. Each passes its step type again as the
 * first argument, and a different valid StepType there would still compile. The key of
 * DATABASE_SQL is 'databaseCustom', so its rows are declared as databaseCustomRows, not under a
 * name built from SQL. Some steps, such as PDF_ANALYSIS with pdfText, declare a fixed result and
 * have no outputKey. DATA_MAPPING lists no outputs, because its result names come from the
 * mappings, 'targetField' in the sample.
 */
export const dataContracts = {
  DATABASE_FETCH: databaseContract(
    'DATABASE_FETCH',
    'Fetch Database Rows',
    'Reads matching rows from a configured database.',
    'databaseFetch',
  ),
  DATABASE_INSERT: databaseContract(
    'DATABASE_INSERT',
    'Insert Database Records',
    'Inserts bound record values into a configured database.',
    'databaseInsert',
  ),
  DATABASE_UPDATE: databaseContract(
    'DATABASE_UPDATE',
    'Update Database Records',
    'Updates rows matching safe bound conditions.',
    'databaseUpdate',
  ),
  DATABASE_DELETE: databaseContract(
    'DATABASE_DELETE',
    'Delete Database Records',
    'Deletes rows matching safe bound conditions.',
    'databaseDelete',
  ),
  DATABASE_SQL: databaseContract(
    'DATABASE_SQL',
    'Custom Database SQL',
    'Runs one advanced statement with named bound parameters.',
    'databaseCustom',
  ),
  PDF_ANALYSIS: {
    type: 'PDF_ANALYSIS',
    title: 'PDF Analysis',
    category: 'data',
    description: 'Extracts text content from a PDF document.',
    inputs: { pdfPath: 'docs/sample.pdf' },
    requiredInputs: ['pdfPath'],
    outputs: [{ key: 'pdfText', type: 'string', description: 'Extracted PDF text' }],
  },
  DOCUMENT_CLASSIFY: {
    type: 'DOCUMENT_CLASSIFY',
    title: 'Document Classify',
    category: 'data',
    description: 'Classifies document content into predefined categories.',
    inputs: {
      source: '{{ input.message }}',
      categories: 'invoice: bills\nreport: status',
      outputKey: 'documentClass',
    },
    requiredInputs: ['categories'],
    outputs: [
      { key: 'documentClass', type: 'string', description: 'Selected category key' },
      { key: 'documentClassCategory', type: 'string', description: 'Full category description' },
    ],
  },
  STRUCTURED_EXTRACT: {
    type: 'STRUCTURED_EXTRACT',
    title: 'Structured Extract',
    category: 'data',
    description: 'Extracts valid structured JSON according to a schema.',
    inputs: {
      source: '{{ input.message }}',
      schema: '{"title": null, "summary": null}',
      outputKey: 'extractedData',
    },
    requiredInputs: ['schema'],
    outputs: [
      { key: 'extractedData', type: 'object', description: 'Extracted structured JSON object' },
    ],
  },
  DATA_VALIDATE: {
    type: 'DATA_VALIDATE',
    title: 'Data Validate',
    category: 'data',
    description: 'Validates presence and format of required JSON fields.',
    inputs: {
      source: 'results.extractedData',
      requiredFields: 'title\nsummary',
      outputKey: 'validation',
    },
    requiredInputs: [],
    outputs: [
      { key: 'validation', type: 'object', description: 'Validation results' },
      {
        key: 'validationValid',
        type: 'boolean',
        description: 'True if all required fields are present',
      },
    ],
  },
  TABLE_TRANSFORM: {
    type: 'TABLE_TRANSFORM',
    title: 'Table Transform',
    category: 'data',
    description: 'Filters, sorts, projects, and paginates arrays/tables.',
    inputs: { source: 'results.extractedData.items', outputKey: 'table' },
    requiredInputs: [],
    outputs: [
      { key: 'table', type: 'array', description: 'Transformed data table array' },
      { key: 'tableCount', type: 'number', description: 'Row count of transformed table' },
    ],
  },
  DOCUMENT_COMPARE: {
    type: 'DOCUMENT_COMPARE',
    title: 'Document Compare',
    category: 'data',
    description: 'Compares two text versions and produces a diff.',
    inputs: {
      before: '{{ input.previous }}',
      after: '{{ input.current }}',
      outputKey: 'documentDiff',
    },
    requiredInputs: [],
    outputs: [
      { key: 'documentDiff', type: 'object', description: 'Diff summary object' },
      {
        key: 'documentDiffSummary',
        type: 'string',
        description: 'Human-readable diff summary text',
      },
    ],
  },
  DATA_MAPPING: {
    type: 'DATA_MAPPING',
    title: 'Data Mapping',
    category: 'data',
    description: 'Maps and transforms named keys into custom result variables.',
    inputs: { mappings: [{ key: 'targetField', value: '{{ results.sourceField }}' }] },
    requiredInputs: [],
    outputs: [],
  },
  VARIABLE_SET: {
    type: 'VARIABLE_SET',
    title: 'Variable Set',
    category: 'data',
    description: 'Sets a single named result variable in the context.',
    inputs: { key: 'myVar', value: '{{ input.message }}' },
    requiredInputs: ['key'],
    outputs: [{ key: 'myVar', type: 'any', description: 'Assigned variable value' }],
  },
  TEMPLATE_RENDER: {
    type: 'TEMPLATE_RENDER',
    title: 'Template Render',
    category: 'data',
    description: 'Renders Markdown or HTML template with variables.',
    inputs: {
      template: 'Report for {{ task.name }}:\n{{ results.aiResult }}',
      outputKey: 'renderedTemplate',
    },
    requiredInputs: [],
    outputs: [
      { key: 'renderedTemplate', type: 'string', description: 'Rendered Markdown or HTML text' },
    ],
  },
  DOCUMENT_EXPORT: {
    type: 'DOCUMENT_EXPORT',
    title: 'Document Export',
    category: 'data',
    description: 'Exports Markdown/HTML into PDF, DOCX, XLSX, or PPTX files.',
    inputs: {
      source: '{{ results.renderedTemplate }}',
      exportAs: 'pdf',
      outputPath: 'reports/output.pdf',
    },
    requiredInputs: [],
    outputs: [
      {
        key: 'exportedDocument',
        type: 'string',
        description: 'File path of the exported document',
      },
    ],
  },
  QR_CODE: {
    type: 'QR_CODE',
    title: 'QR Code Generator',
    category: 'data',
    description: 'Generates a QR code image from text or URL.',
    inputs: { data: 'https://orvane.app', outputKey: 'qrCode' },
    requiredInputs: ['data'],
    outputs: [{ key: 'qrCode', type: 'string', description: 'Base64 data URL of QR code image' }],
  },
} satisfies Partial<Record<StepType, StepContract>>;
