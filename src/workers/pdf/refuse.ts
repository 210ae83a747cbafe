/** Stands in for what is still to be built: who asks for a document is told so. */
export function refuse(): never {
  throw new Error('Reading and writing documents is not part of this version of Orvane yet.');
}
