import { CORE_SCHEMA, load } from 'js-yaml';

import { messageOf } from '#shared/errors';
import type { ParsedApiDocument } from '#shared/records/api-document';
import { isRecord, type JsonRecord, parseJson } from '#shared/workflow/json-value';

import { parseOpenApi } from './open-api';
import { parsePostman } from './postman';

export interface ApiDocumentText {
  readonly text: string;
  /** By its own shape when nobody said what it is. */
  readonly kind?: 'openapi' | 'postman';
  /** Where it came from: servers may be named from there. */
  readonly address?: string;
}

/** Reads the description of an API. Large ones take a while: main processes ask a thread for it. */
export function readApiDocument({ text, kind, address }: ApiDocumentText): ParsedApiDocument {
  const document = parseSpecDocument(text);
  return (kind ?? (isPostmanCollection(document) ? 'postman' : 'openapi')) === 'postman'
    ? parsePostman(document)
    : parseOpenApi(document, address);
}

function isPostmanCollection({ info, item, openapi, swagger, paths }: JsonRecord): boolean {
  if (isRecord(info) && '_postman_id' in info) return true;
  return Array.isArray(item) && !openapi && !swagger && !paths;
}

export function parseSpecDocument(text: string): JsonRecord {
  const document = parseJson(text) ?? parseYaml(text);
  if (isRecord(document)) return document;
  throw new Error(
    'API import expects an OpenAPI, Swagger, or Postman document. This file parsed, but is not an object.',
  );
}

function parseYaml(text: string): unknown {
  try {
    return load(text, { schema: CORE_SCHEMA });
  } catch (error) {
    const reason = messageOf(error).slice(0, 500);
    throw new Error(`API import could not read this document as JSON or YAML: ${reason}`, {
      cause: error,
    });
  }
}
