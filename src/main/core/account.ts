/** The account that this installation is signed in to. */
export interface Account {
  readonly email: string;
  readonly displayName: string;
  /** As a data URL: pages load nothing from outside. */
  readonly picture?: string | undefined;
  /** Absent while the cloud service does not know this computer. */
  readonly credential?: CloudCredential;
}

/** Lets this computer call the cloud service in the name of the account. */
export interface CloudCredential {
  readonly code: string;
  /** The computer that the code belongs to. */
  readonly machineId: string;
}

export const CREDENTIAL_HEADER = 'X-Orvane-Credential';
export const MACHINE_HEADER = 'X-Orvane-Machine';

/** How a request says who asks. It goes to the cloud service alone. */
export const credentialFields = ({ code, machineId }: CloudCredential) => ({
  credentialCode: code,
  machineId,
});

/** The same for requests whose body has no place for it. */
export const credentialHeaders = ({ code, machineId }: CloudCredential) => ({
  [CREDENTIAL_HEADER]: code,
  [MACHINE_HEADER]: machineId,
});

let signedIn: Account | undefined;
let refusedCode: string | undefined;
let onChange: () => void = () => {};
let onRefusal: () => void = () => {};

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
  /**
   * Whoever calls the cloud service says so when it no longer knows the credential. The account's data
   * stays open: the user signs in again.
   */
  refuse({ code }: CloudCredential): void {
    if (code === refusedCode || code !== signedIn?.credential?.code) return;
    refusedCode = code;
    onRefusal();
  },
  isRefused: (): boolean => refusedCode !== undefined && signedIn?.credential?.code === refusedCode,
  /** The same as `whenChanged`. */
  whenRefused(listener: () => void): void {
    onRefusal = listener;
  },
};
