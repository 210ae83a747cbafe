type Pairs = readonly (readonly [name: string, value: string])[];

/** How a credential travels. Its names always count as secret: in logs, to models, on redirects. */
export interface RequestCredential {
  readonly headers?: Pairs;
  readonly query?: Pairs;
}

/** The word "Bearer" comes in front unless the token brings it. */
export function bearerCredential(token: string, header = 'authorization'): RequestCredential {
  return { headers: [[header, /^bearer /i.test(token) ? token : `Bearer ${token}`]] };
}

export function basicCredential(user: string, password: string): RequestCredential {
  const login = Buffer.from(`${user}:${password}`).toString('base64');
  return { headers: [['authorization', `Basic ${login}`]] };
}

/** The user name and the password of a stored login. The password may hold more colons. */
export function splitBasicCredentials(login: string): [user: string, password: string] {
  const colon = login.indexOf(':');
  return colon < 0 ? [login, ''] : [login.slice(0, colon), login.slice(colon + 1)];
}

/** Fails with what the login lacks. */
export function assertBasicCredentials(login: string): void {
  const [user, password] = splitBasicCredentials(login);
  if (!user.trim()) throw new Error('Enter the Basic Auth username.');
  if (!password) throw new Error('Enter the Basic Auth password.');
}
