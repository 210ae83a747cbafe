/** What the rows of one result may hold together. */
const MAX_MEGABYTES = 128;

export type DatabaseRow = Record<string, unknown>;

/**
 * The names of a result's columns, each once: joined tables have several of one name. The last keeps it,
 * and those before get a number.
 */
export function columnNames(names: readonly string[]): string[] {
  const taken = new Set(names);
  const lastOnes = new Map(names.map((name, index) => [name, index]));
  const numbers = new Map<string, number>();
  return names.map((name, index) => {
    if (lastOnes.get(name) === index) return name;
    let number = numbers.get(name) ?? 1;
    while (taken.has(`${name}_${number}`)) number++;
    taken.add(`${name}_${number}`);
    numbers.set(name, number);
    return `${name}_${number}`;
  });
}

/** A row that came as a list, by the names of its columns. */
export const namedRow = (names: readonly string[], values: readonly unknown[]): DatabaseRow =>
  Object.fromEntries(names.map((name, index) => [name, values[index]]));

/** Collects the rows of a result up to a number and a size that this machine can handle. */
export class CollectedRows {
  readonly rows: DatabaseRow[] = [];
  readonly #engine: string;
  readonly #limit: number;
  #bytes = 0;

  constructor(engine: string, limit: number | null) {
    this.#engine = engine;
    this.#limit = limit ?? Infinity;
  }

  get missing(): number {
    return this.#limit - this.rows.length;
  }

  /** Fails when the rows have become too large. */
  add(row: DatabaseRow): void {
    for (const value of Object.values(row)) this.#bytes += sizeOf(value);
    if (this.#bytes > MAX_MEGABYTES * 1024 * 1024) {
      throw new Error(
        `The ${this.#engine} query returned more data than a read may hold in memory (${MAX_MEGABYTES} MB). Select fewer columns or rows.`,
      );
    }
    this.rows.push(row);
  }
}

function sizeOf(value: unknown): number {
  if (typeof value === 'string') return value.length;
  return value instanceof Uint8Array ? value.byteLength : 8;
}

/** An integer as a number, or as its exact digits where a number would lose some. */
export const exactInteger = (value: bigint | string): number | string =>
  Number.isSafeInteger(Number(value)) ? Number(value) : String(value);

/** Charts add decimals up. Amounts and ids that a number cannot hold stay texts. */
export const chartable = (value: unknown): unknown =>
  typeof value === 'string' && Math.abs(Number(value)) <= Number.MAX_SAFE_INTEGER
    ? Number(value)
    : value;
