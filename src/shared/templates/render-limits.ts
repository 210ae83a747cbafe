/** Any template can hold a loop in a loop over long lists, and a large value in each turn. */

export const RENDER_TIME_LIMIT_MS = 1000;
const MAX_OUTPUT_LENGTH = 20_000_000;

/** Looking at the clock takes as long as a short turn of a loop. A helper may take longer. */
const TURNS_BETWEEN_LOOKS = 64;
const TURNS_OF_A_HELPER = 8;

/** What one render may take, so that it neither holds the application up nor fills its memory. */
export class RenderLimits {
  readonly #end = Date.now() + RENDER_TIME_LIMIT_MS;
  #turnsLeft = TURNS_BETWEEN_LOOKS;

  countTurn(turns = 1): void {
    this.#turnsLeft -= turns;
    if (this.#turnsLeft <= 0) this.#checkTime();
  }

  countHelper(): void {
    this.countTurn(TURNS_OF_A_HELPER);
  }

  #checkTime(): void {
    this.#turnsLeft = TURNS_BETWEEN_LOOKS;
    if (Date.now() <= this.#end) return;
    throw new Error(
      'This template takes too long. Its loops go through too many items: filter them in a step before, or nest fewer loops.',
    );
  }

  checkLength(output: string): void {
    if (output.length <= MAX_OUTPUT_LENGTH) return;
    throw new Error(
      'This template gives more than 20 million characters. Check its loops, or write out less of each item.',
    );
  }
}
