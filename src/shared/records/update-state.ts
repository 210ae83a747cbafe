/** How the application's own update stands. */
export type UpdateState =
  | { readonly status: 'idle' | 'checking' }
  | (Release & { readonly status: 'available'; readonly required: boolean })
  /** The running version may no longer be used. */
  | (Release & { readonly status: 'blocked'; readonly minimumSupportedVersion: string })
  | (Versions & {
      readonly status: 'downloading';
      /** In percent. */
      readonly progress: number;
    })
  /** The installer was handed to the browser. */
  | (Versions & { readonly status: 'manual' })
  | (Versions & { readonly status: 'installing'; readonly notes: readonly string[] })
  | { readonly status: 'ready'; readonly version: string; readonly notes: readonly string[] }
  | { readonly status: 'error'; readonly message: string; readonly code?: string };

interface Versions {
  readonly version: string;
  readonly currentVersion: string;
}

interface Release extends Versions {
  readonly notes: readonly string[];
  readonly downloadUrl: string | null;
  readonly releaseNotesUrl: string | null;
}
