// Prints the stylesheet of the fonts, under the family names that users choose from:
// node src/ui/styles/fonts.mjs | prettier --parser css > src/ui/styles/fonts.css
import { build } from 'esbuild';

import { FONT_FAMILIES } from '#shared/appearance';

process.stdout.write('/* Written by fonts.mjs. */\n');
for (const name of FONT_FAMILIES) {
  const { outputFiles } = await build({
    entryPoints: [`@fontsource-variable/${name}/wght.css`],
    bundle: true,
    external: ['*.woff2'],
    outdir: '.',
    write: false,
  });
  const css = outputFiles[0].text
    .replaceAll(/\/\*.*?\*\/\n/g, '')
    .replaceAll(/font-family: "(.*?) Variable"/g, "font-family: '$1'")
    .replaceAll('./files/', `@fontsource-variable/${name}/files/`);
  process.stdout.write(css);
}
