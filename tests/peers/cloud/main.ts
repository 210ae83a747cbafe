import { parseArgs } from 'node:util';

import { startCloudServer } from './cloud-server';
import { addSampleItems } from './sample-items';

// Lets the whole application be tried with an account, without the real cloud service.

const { values } = parseArgs({ options: { port: { type: 'string', default: '11600' } } });

const { address, marketplace } = await startCloudServer({
  port: Number(values.port),
  onCall: ({ name }) => console.log(name),
});

addSampleItems(marketplace);

console.log(`Start Orvane with ORVANE_API_BASE_URL=${address}. Any e-mail address can sign in.\n`);
