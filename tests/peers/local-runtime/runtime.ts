import { parseArgs } from 'node:util';

import { startModelServer } from '../model-server/model-server';
import { answerAsTrialModel } from '../model-server/trial-model';

// Takes the place of the runtime for local models: `ollama serve` answers at `OLLAMA_HOST` and has no
// models at first. Like the real one it writes what it does to its error output.

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: { version: { type: 'boolean', short: 'v' } },
});

if (values.version) console.log('ollama version is 0.12.0');
else if (positionals[0] === 'serve') await serve();
else fail(`Error: unknown command "${positionals[0] ?? ''}" for "ollama"`);

async function serve(): Promise<void> {
  const [, port = '11434'] = /:?(\d+)$/.exec(process.env['OLLAMA_HOST'] ?? '') ?? [];
  process.once('uncaughtException', ({ message }) => fail(`Error: ${message}`));
  await startModelServer({
    port: Number(port),
    models: [],
    answer: answerAsTrialModel,
    onCall: ({ request }) => console.error(`${new Date().toISOString()} ${request}`),
  });
  console.error(`Listening on 127.0.0.1:${port} (version 0.12.0, pid ${process.pid})`);
}

function fail(message: string): never {
  console.error(message);
  process.exit(1);
}
