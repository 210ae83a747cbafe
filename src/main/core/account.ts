/** The account that this installation is signed in to. */
export interface Account {
  readonly email: string;
  readonly displayName: string;
}

let signedIn: Account | undefined;
let onChange: () => void = () => {};

/** Who is signed in, readable at any moment. Sign-in sets it; until then nobody is. */
export const accountIdentity = {
  current: (): Account | undefined => signedIn,
  /**
   * A sign-in that is remembered must be set before the data opens: what comes later restarts the
   * application when it belongs to somebody else.
   */
  set(account: Account | undefined): void {
    signedIn = account;
    onChange();
  },
  /** Has one listener, which acts for the whole application. */
  whenChanged(listener: () => void): void {
    onChange = listener;
  },
};
