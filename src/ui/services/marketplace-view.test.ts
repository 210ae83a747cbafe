/*
 * Pins down where the user is taken after an installation, and which of five states a list is
 * shown in. Both are checked as plain functions from input to result, without a bridge or Angular.
 */
import { marketplaceInstallRoute, marketplaceViewState } from './marketplace-view';

// Missing secrets change the target in the workflow rows, which differ in that flag alone. The
// dashboard row lacks them too and gets no tab.
it.each([
  ['APP', true, { commands: ['/apps', 'X1', 'edit'] }],
  ['TEMPLATE', true, { commands: ['/apps/templates', 'X1', 'edit'] }],
  ['DASHBOARD', false, { commands: ['/dashboards', 'X1', 'edit'] }],
  ['WORKFLOW', true, { commands: ['/workflows', 'X1', 'edit'] }],
  ['WORKFLOW', false, { commands: ['/workflows', 'X1', 'edit'], queryParams: { tab: 'secrets' } }],
  ['CONNECTOR', true, { commands: ['/integrations'], queryParams: { edit: 'X1' } }],
] as const)('opens an installed %s, with its secrets: %s', (type, secretsConfigured, target) => {
  expect(marketplaceInstallRoute(type, 'X1', secretsConfigured)).toEqual(target);
});

it('says when an installation made nothing', () => {
  expect(() => marketplaceInstallRoute('APP', undefined)).toThrow(
    'Marketplace installation did not return the installed resource.',
  );
});

// The rows fix the precedence: loading hides a failure, and a failure hides the 3 entries that are
// there. Filters matter only once the count is 0.
it.each([
  ['loading', { loading: true, loadFailed: true, count: 0, hasFilters: true }],
  ['error', { loading: false, loadFailed: true, count: 3, hasFilters: false }],
  ['content', { loading: false, loadFailed: false, count: 3, hasFilters: true }],
  ['filtered-empty', { loading: false, loadFailed: false, count: 0, hasFilters: true }],
  ['empty', { loading: false, loadFailed: false, count: 0, hasFilters: false }],
])('shows a list as %s', (state, list) => {
  expect(marketplaceViewState(list)).toBe(state);
});
