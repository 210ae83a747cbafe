export const API_METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE', 'HEAD', 'OPTIONS'] as const;
export type ApiMethod = (typeof API_METHODS)[number];

/** One operation of an imported API. */
export interface ApiEndpoint {
  readonly id: string;
  readonly name: string;
  readonly method: ApiMethod;
  /** Below the API's base address, or an address of its own. */
  readonly path: string;
  readonly description?: string;
  readonly headers?: readonly ApiParameter[];
  readonly params?: readonly ApiParameter[];
  readonly pathParameters?: readonly ApiParameter[];
  readonly cookies?: readonly ApiParameter[];
  /** Empty when the request has no body. */
  readonly bodyTemplate?: string;
  readonly bodyRequired?: boolean;
  readonly bodyType?: ApiValueType;
  readonly bodyDescription?: string;
  /** The body is the fields of a form, or a file to upload. Otherwise it is JSON. */
  readonly bodyFormat?: ApiBodyFormat;
  /** An example of the answer, as JSON. */
  readonly responseShape?: string | null;
  readonly pagination?: ApiPagination;
}

export const API_BODY_FORMATS = ['form', 'upload'] as const;
export type ApiBodyFormat = (typeof API_BODY_FORMATS)[number];

export const API_VALUE_TYPES = [
  'string',
  'number',
  'integer',
  'boolean',
  'object',
  'array',
] as const;
export type ApiValueType = (typeof API_VALUE_TYPES)[number];

export const API_PARAMETER_STYLES = [
  'form',
  'simple',
  'label',
  'matrix',
  'spaceDelimited',
  'pipeDelimited',
  'tabDelimited',
  'deepObject',
] as const;
export type ApiParameterStyle = (typeof API_PARAMETER_STYLES)[number];

export interface ApiParameter {
  readonly key: string;
  /** The default; it may hold `{{ }}` templates. */
  readonly value: string;
  readonly required?: boolean;
  readonly valueType?: ApiValueType;
  readonly description?: string;
  /** How lists and objects are written into the request. */
  readonly style?: ApiParameterStyle;
  readonly explode?: boolean;
  readonly allowReserved?: boolean;
}

/** How the pages of a long list are asked for. */
export type ApiPagination = {
  /** The query parameter that names the page. */
  readonly parameter: string;
  /** Where the list stands in an answer. */
  readonly itemsPath?: string;
  readonly maxPages: number;
  readonly maxItems: number;
} & (
  | {
      readonly type: 'page';
      readonly start: number;
      readonly pageSizeParameter?: string;
      readonly pageSize?: number;
    }
  | {
      readonly type: 'cursor';
      /** Where an answer names the next page. */
      readonly cursorPath: string;
    }
);
