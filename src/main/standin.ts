/**
 * Holds the place of a service that is still to be built, and behaves as if there were nothing in
 * it yet: counts are 0, lists are empty, starting and stopping do nothing. An operation that
 * somebody asks for ends with `missing()`, which fails with a sentence for them.
 */
export function standIn<Members extends object>(
  name: string,
  members: (missing: () => never) => Members,
): Members {
  return members(() => {
    throw new Error(`${name} is not part of this version of Orvane yet.`);
  });
}
