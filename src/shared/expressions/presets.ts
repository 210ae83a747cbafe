/*
 * A fixed list of sample expressions, each paired with the data it reads, so that a preset can be
 * evaluated without a real run. The list mixes two notations: bare expressions with operators, and
 * texts with helper tags in double braces. Every path starts at a name that fieldTagReader puts
 * into its scope, here input, steps or results.
 */
import type { JsonRecord } from '#shared/workflow/json-value';

/** An expression to start from, with data for which it yields something. */
export interface ExpressionPreset {
  readonly id: string;
  readonly name: string;
  /**
   * Either notation fits. A helper named in a tag must be in TYPED_HELPERS, since fieldTagReader
   * throws HelperNotPreviewableError for others.
   */
  readonly expression: string;
  readonly description: string;
  /**
   * Has to hold the paths of the expression at the same nesting, as lookupPath gives undefined for
   * a missing one.
   */
  readonly mockContext: JsonRecord;
}

/**
 * The tuple type demands at least one preset, so code may take the first without a check. Results
 * follow from the sample data: riskScore 82 passes >= 75 and gives security_escalation, while 40
 * would give manual_review.
 */
export const FIELD_EXPRESSION_PRESETS: readonly [ExpressionPreset, ...ExpressionPreset[]] = [
  {
    id: 'api_status_check',
    name: 'REST API Status & Payload Extraction',
    expression:
      'steps.httpApi.output.status === 200 ? steps.httpApi.output.data.user.email : "nobody@example.com"',
    description:
      'Field expression: uses the user email when the HTTP call returned 200, else a fallback.',
    mockContext: {
      input: { tenantId: 'tenant-401' },
      steps: {
        httpApi: {
          output: {
            status: 200,
            data: {
              user: {
                id: 'usr_9981',
                name: 'Sample Person',
                email: 'sample.person@example.com',
                role: 'administrator',
              },
            },
          },
        },
      },
    },
  },
  {
    id: 'array_length_and_helpers',
    name: 'Array Length & Helper Formatting',
    expression:
      'Found {{ length steps.dbQuery.output.records }} records for {{ uppercase input.region }} (First: {{ first steps.dbQuery.output.records }})',
    description: 'Computes array length, applies uppercase transform, and extracts first item.',
    mockContext: {
      input: { region: 'riyadh_central' },
      steps: {
        dbQuery: {
          output: {
            records: ['SRV-101', 'SRV-102', 'SRV-103', 'SRV-104'],
            executionTimeMs: 42,
          },
        },
      },
    },
  },
  {
    id: 'conditional_risk_routing',
    name: 'Risk Score Conditional Branching',
    expression:
      'results.riskScore >= 75 ? "security_escalation" : (results.riskScore >= 30 ? "manual_review" : "auto_approve")',
    description: 'Evaluates numeric score to route to the appropriate risk mitigation branch.',
    mockContext: { results: { riskScore: 82, anomaliesDetected: 3, ipCountry: 'SA' } },
  },
  {
    id: 'json_formatting',
    name: 'JSON Minification & Extraction',
    expression: '{{ jsonMinify steps.aiGenerate.output.structuredJson }}',
    description: 'Safely formats or minifies nested JSON objects for downstream HTTP steps.',
    mockContext: {
      steps: {
        aiGenerate: {
          output: {
            structuredJson: {
              task: 'Database Index Optimization',
              priority: 'high',
              indexes: ['idx_users_email', 'idx_orders_created_at'],
            },
          },
        },
      },
    },
  },
];
