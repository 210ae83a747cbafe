// What every process offers, browser and Node alike, beyond the language itself.
declare function structuredClone<T>(value: T): T;
