/*
 * Asks a small schema in memory to describe itself and checks the requests built from the answer,
 * first as text and then with GraphQL's own validator. A second test uses schemas written by hand,
 * to cover a name that GraphQL would not accept and a type with very many fields.
 */
import { buildSchema, graphqlSync, parse, validate } from 'graphql';
import { expect, test } from 'vitest';

import {
  findIntrospectionSchema,
  GRAPHQL_INTROSPECTION_QUERY,
  graphQlOperations,
  graphQlRequestBody,
} from './graphql-operations';

/**
 * Holds one case for each rule of selection: "avatar" needs an argument and "friend" and "found"
 * are objects, so a User is asked for "id name role" alone. A union has no fields of its own,
 * which leaves "__typename" for "find".
 */
const schema = buildSchema(`
  type Query {
    "  One person. "
    user(id: ID!, "In points." area: [[Float!]!]!): User
    version: String!
    find(tags: [String!]!): [Found!]!
    nodes(first: Int): [Node]
    old: String @deprecated
  }
  type Mutation { rename(id: ID!, name: String = "x"): User! }
  type Subscription { renamed: User }
  type User implements Node { id: ID! name: String role: Role friend: User found: Found avatar(size: Int!): String }
  type Team { owner: User }
  interface Node { id: ID! }
  enum Role { ADMIN }
  union Found = User | Team
`);

test('makes a request of each root field that the server understands', () => {
  // The round trip through JSON gives plain objects, like an answer read from a response.
  const answer = graphqlSync({ schema, source: GRAPHQL_INTROSPECTION_QUERY });
  const described = findIntrospectionSchema(JSON.parse(JSON.stringify(answer)));
  const operations = graphQlOperations(described!);

  expect(operations.map(({ document }) => document)).toEqual([
    'query user($id: ID!, $area: [[Float!]!]!) { user(id: $id, area: $area) { id name role } }',
    'query version { version }',
    'query find($tags: [String!]!) { find(tags: $tags) { __typename } }',
    'query nodes($first: Int) { nodes(first: $first) { id } }',
    'mutation rename($id: ID!, $name: String) { rename(id: $id, name: $name) { id name role } }',
  ]);
  expect(operations.flatMap(({ document }) => validate(schema, parse(document)))).toEqual([]);
  expect(operations[0]).toMatchObject({
    description: 'One person.',
    variables: [
      { name: 'id', required: true, description: '' },
      { name: 'area', required: true, description: 'In points.' },
    ],
  });
  // An optional variable gets its placeholder too, as "first" shows.
  expect(JSON.parse(graphQlRequestBody(operations[3]!))).toEqual({
    query: operations[3]!.document,
    variables: { first: '{{ input.first }}' },
  });
});

test('reads the schemas of others with care', () => {
  const types = [
    {
      kind: 'OBJECT',
      name: 'Q',
      fields: [
        { name: 'a } x { b', type: { kind: 'SCALAR', name: 'Int' } },
        { name: 'wide', type: { kind: 'OBJECT', name: 'Wide' } },
      ],
    },
    {
      kind: 'OBJECT',
      name: 'Wide',
      fields: Array.from({ length: 40 }, (_, index) => ({ name: `f${index}` })),
    },
  ];
  // Here the schema is the answer itself, with neither "data" nor "__schema" around it.
  const found = findIntrospectionSchema({ types, queryType: { name: 'Q' }, mutationType: null });
  // The first field is dropped because its name would close the braces of the request early.
  const [only, ...others] = graphQlOperations(found!);
  expect(others).toEqual([]);
  // "Wide" has 40 fields, and the selection stops at 25.
  expect(only!.document.match(/\bf\d+/g)).toHaveLength(25);
  expect(findIntrospectionSchema({ data: { user: {} } })).toBeNull();
  expect(findIntrospectionSchema('<html>')).toBeNull();
});
