// Prints the stylesheet of the theme classes: node src/ui/styles/themes.mjs > src/ui/styles/themes.css
import { build } from 'esbuild';

const { outputFiles } = await build({
  entryPoints: ['src/ui/styles/themes.ts'],
  bundle: true,
  format: 'esm',
  write: false,
});
const { themesCss } = await import(
  `data:text/javascript,${encodeURIComponent(outputFiles[0].text)}`
);
process.stdout.write(themesCss());
