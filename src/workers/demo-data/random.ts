export type Choices<Item> = readonly [
  readonly [item: Item, weight: number],
  ...(readonly [item: Item, weight: number])[],
];

/**
 * Numbers that look random and are the same for the same seed. All sample data comes from one
 * sequence: one draw more or less changes everything that is made after it.
 */
export class Rng {
  readonly #draw: () => number;

  constructor(seed: number) {
    this.#draw = mulberry32(seed);
  }

  float(min = 0, max = 1): number {
    return min + (max - min) * this.#draw();
  }

  /** A whole number; both ends belong to the range. */
  int(min: number, max: number): number {
    return Math.floor(this.float(min, max + 1));
  }

  chance(probability: number): boolean {
    return this.#draw() < probability;
  }

  pick<const Item>(list: readonly [Item, ...Item[]]): Item {
    return list[Math.floor(this.#draw() * list.length)] ?? list[0];
  }

  weighted<const Item>(choices: Choices<Item>): Item {
    let roll = this.#draw() * choices.reduce((total, [, weight]) => total + weight, 0);
    let [[chosen]] = choices;
    for (const [item, weight] of choices) {
      chosen = item;
      roll -= weight;
      if (roll <= 0) break;
    }
    return chosen;
  }

  /** Bell-shaped, and never further than `spread` from the mean. Takes four draws. */
  normal(mean: number, spread: number): number {
    const sum = this.#draw() + this.#draw() + this.#draw() + this.#draw();
    return mean + spread * (sum / 2 - 1);
  }
}

function mulberry32(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

export const round2 = (value: number): number => Math.round(value * 100) / 100;
