/** What is the same in all pages. They print as they look. */
const BASE_RULES = `*, *::before, *::after { box-sizing: border-box; }
a { color: inherit; }
img { display: block; max-width: 100%; }
.wrap { max-width: 760px; margin: 0 auto; padding: 4rem 1.5rem; }
.chips { display: flex; flex-wrap: wrap; gap: 0.4rem; margin: 0; padding: 0; list-style: none; }
@media (max-width: 640px) { .wrap { padding: 2.5rem 1.25rem; } }`;

/** All of a page before its body. `rules` are the styles of a single design. */
export const HEAD = (fontStack: string, background: string, ink: string, rules = ''): string =>
  `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>{{ fullName }}{{#if headline}} — {{ headline }}{{/if}}</title>
<style>
body { margin: 0; background: ${background}; color: ${ink}; font-family: ${fontStack}; line-height: 1.65; -webkit-font-smoothing: antialiased; -webkit-print-color-adjust: exact; print-color-adjust: exact; }
${BASE_RULES}${rules && `\n${rules}`}
</style>
</head>
`;
