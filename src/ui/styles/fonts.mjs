// Prints the stylesheet of the fonts, under the family names that users choose from:
// node src/ui/styles/fonts.mjs | prettier --parser css > src/ui/styles/fonts.css
import { build } from 'esbuild';

const packages = [
  'inter',
  'plus-jakarta-sans',
  'dm-sans',
  'manrope',
  'sora',
  'nunito',
  'raleway',
  'figtree',
];

process.stdout.write('/* Written by fonts.mjs. */\n');
for (const name of packages) {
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
