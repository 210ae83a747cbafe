/** Stands for the pages that are left out between two others. */
const GAP = -1;

/** The pages that a pager offers: the first, the last, and the current one with its neighbours. */
export function pageNumberList(
  totalItems: number,
  pageSize: number,
  currentPage: number,
): number[] {
  const size = Math.max(1, Math.trunc(pageSize));
  const pages = Math.max(1, Math.ceil(Math.max(0, totalItems) / size));
  const current = Math.min(pages, Math.max(1, Math.trunc(currentPage)));
  const offered = [...new Set([1, current - 1, current, current + 1, pages])]
    .filter((page) => page >= 1 && page <= pages)
    .sort((one, other) => one - other);
  return offered.flatMap((page, index) =>
    page - (offered[index - 1] ?? page) > 1 ? [GAP, page] : [page],
  );
}
