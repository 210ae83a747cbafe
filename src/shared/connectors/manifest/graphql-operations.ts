import { type JsonRecord, isRecord, plainText, recordOf } from '#shared/workflow/json-value';

/** A GraphQL server describes itself. Each of its root fields becomes an operation of its own. */
export interface GraphQlOperation {
  readonly kind: 'query' | 'mutation';
  readonly field: string;
  readonly description: string;
  /** The whole request in GraphQL. */
  readonly document: string;
  readonly variables: readonly GraphQlVariable[];
}

interface GraphQlVariable {
  readonly name: string;
  /** As GraphQL writes it: "[String!]!". */
  readonly type: string;
  readonly required: boolean;
  readonly description: string;
}

/** Lists of lists whose every level is required have this many types around the one that has a name. */
const MAX_WRAPPERS = 7;
const TYPE = `${'kind name ofType { '.repeat(MAX_WRAPPERS)}kind name${' }'.repeat(MAX_WRAPPERS)}`;

/** Asks a server for its schema. */
export const GRAPHQL_INTROSPECTION_QUERY = `query OrvaneIntrospection {
  __schema {
    queryType { name }
    mutationType { name }
    types {
      kind
      name
      description
      fields(includeDeprecated: false) {
        name
        description
        isDeprecated
        args { name description defaultValue type { ${TYPE} } }
        type { ${TYPE} }
      }
    }
  }
}`;

/** The schema in an answer, or in a file that somebody kept of one. */
export function findIntrospectionSchema(answer: unknown): JsonRecord | null {
  const { __schema, data } = recordOf(answer);
  const found = [__schema, recordOf(data).__schema, answer].find(
    (value) => isRecord(value) && Array.isArray(value.types),
  );
  return isRecord(found) ? found : null;
}

type Types = ReadonlyMap<string, JsonRecord>;

export function graphQlOperations(schema: JsonRecord): GraphQlOperation[] {
  const types = new Map(
    listOf(schema.types).flatMap((type) => {
      const name = nameOf(type);
      return name ? [[name, type] as const] : [];
    }),
  );
  // Many fields can answer the same type.
  const selections = new Map<string | undefined, string>();
  const selectionOf = (type: string | undefined) => {
    const selection = selections.get(type) ?? selectionSet(type, types);
    selections.set(type, selection);
    return selection;
  };
  const roots = [
    ['query', schema.queryType],
    ['mutation', schema.mutationType],
  ] as const;
  return roots.flatMap(([kind, root]) =>
    listOf(types.get(nameOf(root) ?? '')?.fields).flatMap((definition) => {
      const field = nameOf(definition);
      if (!field || definition.isDeprecated === true) return [];
      const variables = listOf(definition.args).flatMap(variableOf);
      const selection = selectionOf(namedType(definition.type));
      const description = plainText(definition.description).trim();
      return {
        kind,
        field,
        description,
        document: documentOf(kind, field, variables, selection),
        variables,
      };
    }),
  );
}

const listOf = (value: unknown): JsonRecord[] => (Array.isArray(value) ? value.map(recordOf) : []);

/** Whatever else a server calls a name would change the request that it is written into. */
function nameOf(value: unknown): string | undefined {
  const { name } = recordOf(value);
  return typeof name === 'string' && /^[_a-z]\w*$/i.test(name) ? name : undefined;
}

function variableOf(argument: JsonRecord): GraphQlVariable[] {
  const { type } = argument;
  const name = nameOf(argument);
  if (!name) return [];
  const description = plainText(argument.description).trim();
  return [{ name, type: typeSignature(type), required: isRequired(type), description }];
}

const isRequired = (reference: unknown) => recordOf(reference).kind === 'NON_NULL';

function typeSignature(reference: unknown): string {
  const { kind, ofType } = recordOf(reference);
  if (kind === 'NON_NULL') return `${typeSignature(ofType)}!`;
  return kind === 'LIST' ? `[${typeSignature(ofType)}]` : (nameOf(reference) ?? 'String');
}

/** The type that is left without its lists. */
function namedType(reference: unknown): string | undefined {
  const { kind, ofType } = recordOf(reference);
  return kind === 'NON_NULL' || kind === 'LIST' ? namedType(ofType) : nameOf(reference);
}

function documentOf(
  kind: string,
  field: string,
  variables: readonly GraphQlVariable[],
  selection: string,
): string {
  const inParentheses = (written: readonly string[]) =>
    written.length > 0 ? `(${written.join(', ')})` : '';
  const declared = inParentheses(variables.map(({ name, type }) => `$${name}: ${type}`));
  const passed = inParentheses(variables.map(({ name }) => `${name}: $${name}`));
  return `${kind} ${field}${declared} { ${field}${passed}${selection && ` ${selection}`} }`;
}

const MAX_SELECTED_FIELDS = 25;

/** GraphQL wants to know which of their fields to answer. */
const COMPOSITE_KINDS: ReadonlySet<unknown> = new Set(['OBJECT', 'INTERFACE', 'UNION']);

/** What a type holds itself, without the objects in it. Empty for plain values. */
function selectionSet(typeName: string | undefined, types: Types): string {
  const isComposite = (name = '') => COMPOSITE_KINDS.has(types.get(name)?.kind);
  if (!typeName || !isComposite(typeName)) return '';
  const selected: string[] = [];
  for (const field of listOf(types.get(typeName)?.fields)) {
    const name = nameOf(field);
    const needsArguments = listOf(field.args).some(({ type }) => isRequired(type));
    if (name && !needsArguments && !isComposite(namedType(field.type))) selected.push(name);
    if (selected.length === MAX_SELECTED_FIELDS) break;
  }
  return `{ ${selected.join(' ') || '__typename'} }`;
}

/** The body of a request, as a template that takes each variable from the argument of its name. */
export function graphQlRequestBody({ document, variables }: GraphQlOperation): string {
  const values = variables.map(({ name }) => [name, `{{ input.${name} }}`]);
  return JSON.stringify({ query: document, variables: Object.fromEntries(values) }, null, 2);
}
