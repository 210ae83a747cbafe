export const SECRETS_TEXT = '[secrets]';

/** Stands for all secrets of a run. Each can be read by its name, and none shows in any text. */
export class SecretsView {
  constructor(secrets: Readonly<Record<string, unknown>>) {
    for (const [name, value] of Object.entries(secrets)) {
      // Not enumerable, so that loops and copies do not find it.
      Object.defineProperty(this, name, { value });
    }
  }

  toJSON(): string {
    return SECRETS_TEXT;
  }
}
