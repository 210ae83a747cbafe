const MOST = 5;

/** The paths with this one put first, each once. */
export function withRecentFile(paths: readonly string[], path: string): readonly string[] {
  return [path, ...paths.filter((known) => known !== path)].slice(0, MOST);
}
