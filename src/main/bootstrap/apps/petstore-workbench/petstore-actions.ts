/** What the form asks for, by the key of its field. */
export const REQUEST_FIELD_IDS = {
  petId: 'petstore-pet-id',
  petStatus: 'petstore-pet-status',
  tags: 'petstore-tags',
  orderId: 'petstore-order-id',
  username: 'petstore-username',
  password: 'petstore-password',
  petBody: 'petstore-pet-body',
  orderBody: 'petstore-order-body',
  userBody: 'petstore-user-body',
  usersBody: 'petstore-users-body',
} as const;

/**
 * Derived from the table above, so an action that names a field the form lacks does not compile.
 */
export type RequestField = keyof typeof REQUEST_FIELD_IDS;

export interface PetstoreAction {
  /** Also the name of the connector's tool. */
  readonly operationId: string;
  readonly label: string;
  readonly method: string;
  readonly path: string;
  /** The field that each argument of the tool comes from. */
  readonly arguments: Readonly<Record<string, RequestField>>;
}

/**
 * The type of endpoint demands a space followed by a slash, so 'GET/pet' is rejected by the
 * compiler. Leaving out args means that the tool takes no arguments, as for getInventory.
 */
const action = (
  operationId: string,
  label: string,
  endpoint: `${string} /${string}`,
  args: PetstoreAction['arguments'] = {},
): PetstoreAction => {
  // 'PUT /user/{username}' splits into PUT and /user/{username}. A path must hold no space itself,
  // as whatever follows a second one would be dropped. Placeholders in braces stay as they are.
  const [method = '', path = ''] = endpoint.split(' ');
  return { operationId, label, method, path, arguments: args };
};

/**
 * On the left is the tool's argument, on the right the form field. The names coincide here, but
 * need not: findPetsByStatus fills status from petStatus.
 */
const PET = { petId: 'petId' } as const;
const ORDER = { orderId: 'orderId' } as const;
/**
 * Spread where an action needs more than the name: updateUser ends up with username from username
 * and body from userBody.
 */
const USER = { username: 'username' } as const;

/**
 * The argument body draws on a different field depending on what is sent: petBody, orderBody,
 * userBody for a single user, or usersBody for several. Each operationId has to match a tool of
 * the connector exactly, while the label is free to change.
 */
export const PETSTORE_ACTIONS: readonly PetstoreAction[] = [
  action('addPet', 'Pet — Add a new pet', 'POST /pet', { body: 'petBody' }),
  action('updatePet', 'Pet — Update an existing pet', 'PUT /pet', { body: 'petBody' }),
  action('findPetsByStatus', 'Pet — Find by status', 'GET /pet/findByStatus', {
    status: 'petStatus',
  }),
  action('findPetsByTags', 'Pet — Find by tags', 'GET /pet/findByTags', { tags: 'tags' }),
  action('getPetById', 'Pet — Find by ID', 'GET /pet/{petId}', PET),
  action('updatePetWithForm', 'Pet — Update with form data', 'POST /pet/{petId}', PET),
  action('deletePet', 'Pet — Delete by ID', 'DELETE /pet/{petId}', PET),
  action('uploadFile', 'Pet — Test image upload endpoint', 'POST /pet/{petId}/uploadImage', PET),
  action('getInventory', 'Store — View inventory', 'GET /store/inventory'),
  action('placeOrder', 'Store — Place an order', 'POST /store/order', { body: 'orderBody' }),
  action('getOrderById', 'Store — Find order by ID', 'GET /store/order/{orderId}', ORDER),
  action('deleteOrder', 'Store — Delete order by ID', 'DELETE /store/order/{orderId}', ORDER),
  action(
    'createUsersWithListInput',
    'User — Create users from a list',
    'POST /user/createWithList',
    { body: 'usersBody' },
  ),
  action('getUserByName', 'User — Find by username', 'GET /user/{username}', USER),
  action('updateUser', 'User — Update by username', 'PUT /user/{username}', {
    ...USER,
    body: 'userBody',
  }),
  action('deleteUser', 'User — Delete by username', 'DELETE /user/{username}', USER),
  action('loginUser', 'User — Log in', 'GET /user/login', { ...USER, password: 'password' }),
  action('logoutUser', 'User — Log out', 'GET /user/logout'),
  action(
    'createUsersWithArrayInput',
    'User — Create users from an array',
    'POST /user/createWithArray',
    { body: 'usersBody' },
  ),
  action('createUser', 'User — Create one user', 'POST /user', { body: 'userBody' }),
];
