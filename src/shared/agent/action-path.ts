/** "./src/a/" and "src\a" name the same place. */
export const normalizeActionPath = (path = ''): string =>
  path
    .trim()
    .replaceAll('\\', '/')
    .replace(/^\.\/+/, '')
    .replace(/\/(?:\.\/)+/g, '/')
    .replace(/\/$/, '');
