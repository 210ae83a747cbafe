/*
 * Fills a marketplace through two functions taken from the object it is given: one adds an item,
 * the other publishes a release for an item already added. Content is handed over as JSON text, so
 * the objects built here pass through one small serialising helper first. The hand-written items
 * differ in type and in the optional fields they set, and a loop then adds bulk.
 */
import { minimalManifest } from '#shared/connectors/manifest/manifest.fixture';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import type { Marketplace } from './marketplace';

/** Fills the catalogue with something of each type, and with a second page. */
export function addSampleItems({ add, release }: Marketplace): void {
  // The result is kept because the release below needs the id that adding the item yields.
  const reminder = add({
    name: 'Payment reminder',
    description: 'A friendly letter for invoices that are two weeks late.',
    type: 'TEMPLATE',
    isOfficial: true,
    authorName: 'Orvane',
    installations: 1240,
    productContentJson: text({
      name: 'Payment reminder',
      template: {
        format: 'markdown',
        content: '# Invoice {{ number }}\n\nDear {{ name }}, may we remind you of our invoice?',
      },
    }),
  });
  release(reminder.id, { version: '1.2.0', releaseNotes: 'Says when the invoice was due.' });
  add({
    name: 'Weather at the office',
    description: 'Asks a weather service every morning, and keeps the answer for your reports.',
    type: 'WORKFLOW',
    requiredSecrets: ['weatherKey'],
    installations: 87,
    productContentJson: text(
      sampleWorkflow(
        [
          sampleStep('Ask', 'HTTP_REQUEST', {
            url: 'https://weather.example/today?key={{ secrets.weatherKey }}',
          }),
        ],
        { name: 'Weather at the office' },
      ),
    ),
  });
  add({
    name: 'Open orders',
    description: 'An empty board for the orders of the week.',
    type: 'DASHBOARD',
    installations: 12,
    allowFork: false,
    productContentJson: text({ dashboard: { name: 'Open orders', category: 'Sales' } }),
  });
  add({
    name: minimalManifest.name,
    type: 'CONNECTOR',
    productContentJson: text(minimalManifest),
  });
  // With the four items above, these twenty bring the additions to 24.
  for (let number = 1; number <= 20; number++) {
    const name = `Letter ${number}`;
    // Only the part with the dollar sign is filled in here. The braces around name stay as they
    // are, so round 3 gives "Dear {{ name }}, this is letter 3."
    const template = { format: 'text', content: `Dear {{ name }}, this is letter ${number}.` };
    add({ name, type: 'TEMPLATE', productContentJson: text({ name, template }) });
  }
}

const text = (content: object) => JSON.stringify(content);
