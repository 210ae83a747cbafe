/** A string, or a comma behind which nothing follows. */
const FAULTY = /"[^"\\]*(?:\\[^][^"\\]*)*(?:"|\\?$)|,(?=\s*[}\]])/g;

/**
 * The text without the small faults of models: they end lists with commas, and write lines and tabs into
 * strings as they are. It has to begin with the object or list, because quotes before it would mislead.
 */
export const mendJson = (text: string): string =>
  text.replace(FAULTY, (part) =>
    part === ',' ? '' : part.replace(/[\n\r\t]/g, (mark) => JSON.stringify(mark).slice(1, -1)),
  );
