import type { MappingSchema, MappingSchemaComparison } from '#shared/steps/data/mapping-rules';
import type { JsonRecord } from '#shared/workflow/json-value';

/** Mapping rules, to be tried on a sample. */
export interface MappingPreviewRequest {
  readonly mappings?: unknown;
  /** Stands for the parameters of a run. */
  readonly sourceSample?: unknown;
  readonly priorResults?: JsonRecord;
  readonly sourceSchema?: MappingSchema | null;
  readonly sourceExpression?: string;
  readonly schemaMode?: 'off' | 'warn' | 'strict';
}

export interface MappingPreview {
  readonly outputs: JsonRecord;
  readonly errors: readonly { readonly key: string; readonly message: string }[];
  readonly inferredSourceSchema: MappingSchema;
  /** Null when no layout was given to compare with. */
  readonly sourceCompatibility: MappingSchemaComparison | null;
  /** The same for the same rules, so that a saved version can be told from a changed one. */
  readonly signature: string;
}
