/** The account that this installation is signed in to. */
export interface Account {
  readonly email: string;
  readonly displayName: string;
}

let signedIn: Account | undefined;

/** Who is signed in, readable at any moment. Sign-in sets it; until then nobody is. */
export const accountIdentity = {
  current: (): Account | undefined => signedIn,
  set(account: Account | undefined): void {
    signedIn = account;
  },
};
