// Renders templates of 100 KB and of 1 MB and shows how the time grows with the size.
// Run it with `node bench/templates.mjs`.
import { build } from 'esbuild';

const { outputFiles } = await build({
  stdin: {
    contents: `export { renderBlock } from '#shared/templates/render';`,
    resolveDir: import.meta.dirname,
  },
  bundle: true,
  format: 'esm',
  write: false,
});
const code = Buffer.from(outputFiles[0].contents).toString('base64');
const { renderBlock } = await import(`data:text/javascript;base64,${code}`);

const root = {
  customer: 'Ada',
  results: { total: { amount: 12.5, currency: 'EUR' }, items: ['a', 'b'] },
};

const EXPRESSIONS = [
  '{{ results.total.amount }}',
  '{{ uppercase customer }}',
  '{{ default results.note "none" }}',
  '{{#if (gt results.total.amount 10)}}{{ customer }}{{else}}nobody{{/if}}',
];

/** One expression in every 100 characters. */
const template = (expressions) =>
  Array.from({ length: expressions }, (_, index) =>
    EXPRESSIONS[index % EXPRESSIONS.length].padEnd(99, ' lorem ipsum dolor'),
  ).join('\n');

function milliseconds(text) {
  const times = Array.from({ length: 30 }, () => {
    const start = performance.now();
    renderBlock(text, { value: root, root });
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b)[times.length / 2];
}

milliseconds(template(1000));
const small = milliseconds(template(1000));
const large = milliseconds(template(10_000));
console.log(
  `1,000 expressions in 100 KB ${small.toFixed(1)} ms, 10,000 in 1 MB ${large.toFixed(1)} ms, ${(large / small).toFixed(1)} times the time for 10 times the size`,
);
