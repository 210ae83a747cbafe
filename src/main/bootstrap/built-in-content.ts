import { codeFormatApp } from './apps/code-format';
import { convertStudioApp } from './apps/convert-studio';
import { formatExpressApp } from './apps/format-express';
import { lldGeneratorApp } from './apps/lld-generator/lld-generator';
import { petstoreWorkbenchApp } from './apps/petstore-workbench/petstore-workbench';
import { sonarCoverageApp } from './apps/sonar-coverage';
import { type BuiltInApp, storeBuiltInApp } from './built-in-app';
import { repositoryDeliveryApp } from './delivery/repository-delivery';
import { profileSiteBuilderApp } from './designs/profile-site-builder';
import { signatureStudioApp } from './designs/signature-studio';
import type { Seeder } from './seeders';

/**
 * An app as a set of its own. A new version reaches everybody who has the app, but for what they
 * changed in it.
 */
export const appSeeder = (
  name: string,
  versionKey: string,
  version: string,
  build: () => BuiltInApp,
): Seeder => ({
  name,
  versionKey,
  version,
  write() {
    const app = build();
    storeBuiltInApp(app);
    return `Seeded ${name} app, ${app.template ? 'form, template' : 'form'} and workflow.`;
  },
});

/** All built-in sets, in the order in which they are written. Content adds a line here. */
export const BUILT_IN_CONTENT: readonly Seeder[] = [
  appSeeder(
    'Swagger Petstore API Workbench',
    'seed.petstoreWorkbenchVersion',
    'v2',
    petstoreWorkbenchApp,
  ),
  appSeeder('Repository Delivery', 'seed.repositoryDeliveryVersion', 'v2', repositoryDeliveryApp),
  appSeeder('Sonar Coverage', 'seed.sonarCoverageVersion', 'v1', sonarCoverageApp),
  appSeeder('Code Format', 'seed.codeFormatVersion', 'v1', codeFormatApp),
  appSeeder('LLD Generator', 'seed.lldGeneratorVersion', 'v2', lldGeneratorApp),
  appSeeder('Signature Studio', 'seed.signatureStudioVersion', 'v5', signatureStudioApp),
  appSeeder('Profile Site Builder', 'seed.profileSiteVersion', 'v5', profileSiteBuilderApp),
  appSeeder('Format Express', 'seed.formatExpressVersion', 'v1', formatExpressApp),
  appSeeder('Convert Studio', 'seed.convertStudioVersion', 'v1', convertStudioApp),
];
