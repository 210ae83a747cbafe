/** The author of the commits that Orvane makes, and the branch of new repositories. */
export interface GitIdentity {
  readonly authorName: string;
  readonly authorEmail: string;
  readonly defaultBranch: string;
}

const DEFAULTS: GitIdentity = {
  authorName: 'Orvane Bot',
  // A name under ".invalid" belongs to nobody, so no mail to it can arrive anywhere.
  authorEmail: 'bot@orvane.invalid',
  defaultBranch: 'main',
};

export function normalizeGitIdentity(identity: unknown): GitIdentity {
  const given: Partial<Record<keyof GitIdentity, unknown>> = Object(identity);
  const text = (name: keyof GitIdentity) => {
    const value = given[name];
    return (typeof value === 'string' && value.trim()) || DEFAULTS[name];
  };
  return {
    authorName: text('authorName'),
    authorEmail: text('authorEmail'),
    defaultBranch: text('defaultBranch'),
  };
}
