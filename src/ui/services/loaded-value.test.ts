/*
 * Checks which answer stays when loads overlap, and what becomes of changes made meanwhile. Each
 * load waits for an answer that the test gives by name, so answers can arrive in any order.
 */
import { LoadedValue } from './loaded-value';

type Names = readonly string[];

describe('LoadedValue', () => {
  /** A value with a load for each name, which the test answers in any order. */
  function begin(...loads: readonly string[]) {
    const value = new LoadedValue<Names>([]);
    const answers = new Map<string, (names: Names) => void>();
    // `load` calls its function at once, so every resolver is in the map by the time `begin`
    // returns.
    const ends = loads.map((name) =>
      value.load(() => new Promise((resolve) => answers.set(name, resolve))),
    );
    return { value, ends, answer: (name: string, names: Names) => answers.get(name)?.(names) };
  }
  // Taking the name out first makes the change repeatable: it is made to the current value, and
  // again to the answer of a load under way.
  const adding = (name: string) => (names: Names) => [
    ...names.filter((each) => each !== name),
    name,
  ];

  it('makes changes to an answer that was on its way, and to no later one', async () => {
    const { value, ends, answer } = begin('first');
    value.change(adding('told'));
    expect(value.value()).toEqual(['told']);
    answer('first', ['old']);
    expect(await Promise.all(ends)).toEqual([true]);
    expect(value.value()).toEqual(['old', 'told']);
    await value.load(async () => ['new']);
    expect(value.value()).toEqual(['new']);
  });

  it('shows each answer that is newer than the last, so that nobody waits for nothing', async () => {
    const { value, ends, answer } = begin('1', '2', '3');
    answer('1', ['1']);
    expect(await ends[0]).toBe(true);
    expect([value.value(), value.loaded(), value.loading()]).toEqual([['1'], true, true]);
    // Load 3 is shown first, so load 2 is older than what is there: it resolves to false and
    // leaves ['3'].
    answer('3', ['3']);
    answer('2', ['2']);
    expect(await Promise.all(ends)).toEqual([true, false, true]);
    expect([value.value(), value.loading()]).toEqual([['3'], false]);
  });

  it('keeps what it knows when a load fails', async () => {
    const value = new LoadedValue<Names>(['known']);
    const failure = value.load(() => Promise.reject(new Error('Gone.')));
    value.change(adding('told'));
    await expect(failure).rejects.toThrow('Gone.');
    expect([value.value(), value.loaded()]).toEqual([['known', 'told'], false]);
  });
});
