// How fast templates are rendered, as ratios: to functions that write the same text, as an engine
// would make them that reads a template once; and of large templates to small ones. Run it with
// `node bench/templates.mjs`.
import './own-node.mjs';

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
  currency: 'EUR',
  results: { total: { amount: 12.5, currency: 'EUR' }, items: ['a', 'b'] },
  rows: Array.from({ length: 5000 }, (_, id) => ({
    id,
    name: `Item ${id}`,
    price: id / 4,
    open: id % 3 === 0,
    owner: { name: `Owner ${id % 7}` },
    tags: ['new', 'blue', 'small'],
  })),
};

/** Reads a field as such engines do: only the data's own, and the empty text for none. */
const field = (value, name) =>
  value !== null && typeof value === 'object' && Object.hasOwn(value, name)
    ? value[name]
    : undefined;
const text = (value) => {
  if (value == null) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
};
/** A loop gives each turn a scope of its own. */
const each = (items, write) => {
  let output = '';
  for (let index = 0; index < items.length; index++) {
    const place = { index, first: index === 0, last: index === items.length - 1 };
    output += write(items[index], place);
  }
  return output;
};

const LOOPS = {
  'fields of each row': [
    '{{#each rows}}{{ id }}: {{ name }}, {{ price }}\n{{/each}}',
    ({ rows }) =>
      each(
        rows,
        (row) =>
          `${text(field(row, 'id'))}: ${text(field(row, 'name'))}, ${text(field(row, 'price'))}\n`,
      ),
  ],
  'conditions and paths': [
    '{{#each rows}}{{@index}} {{#if open}}{{ owner.name }}{{else}}closed{{/if}} {{ ../currency }}\n{{/each}}',
    (data) =>
      each(data.rows, (row, { index }) => {
        const state = field(row, 'open') ? text(field(field(row, 'owner'), 'name')) : 'closed';
        return `${text(index)} ${state} ${text(field(data, 'currency'))}\n`;
      }),
  ],
  'a loop in a loop': [
    '{{#each rows}}{{ name }}:{{#each tags}} {{ this }}{{/each}}\n{{/each}}',
    ({ rows }) =>
      each(
        rows,
        (row) =>
          `${text(field(row, 'name'))}:${each(field(row, 'tags'), (tag) => ` ${text(tag)}`)}\n`,
      ),
  ],
  helpers: [
    '{{#each rows}}{{ uppercase name }} {{ number price 2 }}\n{{/each}}',
    ({ rows }) =>
      each(
        rows,
        (row) =>
          `${text(field(row, 'name')).toUpperCase()} ${Number(field(row, 'price')).toFixed(2)}\n`,
      ),
  ],
};

const ROUNDS = 60;
const median = (times) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)];
function time(run) {
  const start = performance.now();
  run();
  return performance.now() - start;
}

for (const [name, [template, write]] of Object.entries(LOOPS)) {
  const render = () => renderBlock(template, { value: root, root });
  const written = () => write(root);
  if (render() !== written()) throw new Error(`"${name}" does not write the same text.`);
  const times = { render: [], written: [] };
  // In turns, so that a busy machine slows both down.
  for (let round = 0; round < ROUNDS; round++) {
    times.render.push(time(render));
    times.written.push(time(written));
  }
  const [own, other] = [median(times.render), median(times.written)];
  console.log(
    `${name}: ${own.toFixed(2)} ms for ${root.rows.length} rows, ${(own / other).toFixed(1)} times a written function (goal: at most 2)`,
  );
}

const EXPRESSIONS = [
  '{{ results.total.amount }}',
  '{{ uppercase customer }}',
  '{{ default results.note "none" }}',
  '{{#if (gt results.total.amount 10)}}{{ customer }}{{else}}nobody{{/if}}',
];

/** One expression in every 100 characters. It is longer than what is kept between two renders. */
const template = (expressions) =>
  Array.from({ length: expressions }, (_, index) =>
    EXPRESSIONS[index % EXPRESSIONS.length].padEnd(99, ' lorem ipsum dolor'),
  ).join('\n');

const whole = (length) => {
  const long = template(length);
  const run = () => renderBlock(long, { value: root, root });
  return median(Array.from({ length: 30 }, () => time(run)));
};
whole(1000);
const [small, large] = [whole(1000), whole(10_000)];
console.log(
  `1,000 expressions in 100 KB ${small.toFixed(1)} ms, 10,000 in 1 MB ${large.toFixed(1)} ms, ${(large / small).toFixed(1)} times the time for 10 times the size`,
);
