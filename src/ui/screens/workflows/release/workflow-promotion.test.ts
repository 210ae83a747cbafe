/*
 * Opens the real promotion dialog on a fake bridge and checks what a user can see and do there.
 * The preview of each stage waits for a promise of its own, so a test decides when the answer
 * arrives and which fields it changes. `openPromotion` returns helpers that read the DOM and click
 * in it. `bridge` and `previews` are shared by the tests and made anew before each one.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { IPC } from '#shared/channels';
import type { PromotionPreview, ReleaseStage } from '#shared/workflow/promotion/release';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { openPromotionDialog } from './open-promotion-dialog';

/**
 * The same for all stages, so a test can't tell their releases apart by it. The version in the
 * fake preview, which ends in the stage, does that.
 */
const fingerprint = 'a'.repeat(64);
let bridge: ReturnType<typeof installFakeBridge>;
let previews: Record<ReleaseStage, PromiseWithResolvers<Partial<PromotionPreview>>>;

beforeEach(() => {
  TestBed.configureTestingModule({ providers: windowProviders });
  bridge = installFakeBridge();
  // All start out pending. Once resolved, a promise stays so, and a later request for that stage
  // gets the same fields at once.
  previews = {
    development: Promise.withResolvers(),
    test: Promise.withResolvers(),
    production: Promise.withResolvers(),
  };
  bridge.answer(IPC.workflow.promotionHistory, () => []);
  // The fields from the test are spread last and so override the defaults. Until its promise is
  // resolved, a stage keeps loading.
  bridge.answer(IPC.workflow.promotionPreview, async (payload) => {
    const target: ReleaseStage = Object(payload).target;
    return {
      workflowId: 'w',
      workflowName: 'Invoices',
      workflowVersion: `1.0.0-${target}`,
      target,
      fingerprint,
      artifacts: [],
      secretReferences: [],
      blockers: [],
      warnings: [],
      approvalRequired: target !== 'development',
      prerequisite: null,
      prerequisiteSatisfied: true,
      alreadyCurrent: false,
      reviewRequired: false,
      reviewApproved: false,
      reviewRequestId: null,
      ...(await previews[target].promise),
    } satisfies PromotionPreview;
  });
  // An optional policy without requests, for the tests in which reviews play no part.
  bridge.answer(IPC.configurationReview.status, () => ({
    policy: { productionReview: 'optional', repositoryPath: '/reviews' },
    requests: [],
    canManagePolicy: true,
    canCreate: true,
    canDecide: true,
  }));
});

afterEach(() => {
  // Dialogs live in the document and not in a fixture, so one left open would be found by the next
  // test's queries. They close while the bridge is still there.
  TestBed.inject(Dialog).closeAll();
  bridge.remove();
});

/**
 * Waits 30 ms of real time for promises and the rendering after them. It checks nothing, so where
 * a result may take longer the tests poll with `waitFor`.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 30));

async function openPromotion() {
  // Not awaited, because the promise resolves only when the dialog is closed.
  void openPromotionDialog(TestBed.inject(Dialog), { workflowId: 'w', workflowName: 'Invoices' });
  // It loads when it is opened for the first time.
  const promote = () => document.querySelector<HTMLElement>('qx-workflow-promotion .promote');
  await vi.waitUntil(promote);
  await settle();
  const dialog = document.querySelector('qx-workflow-promotion')!;
  return {
    // Reads the first `dd`, and gives undefined as long as no preview is shown.
    version: () => dialog.querySelector('dd')?.textContent?.trim(),
    notices: () => [...dialog.querySelectorAll('.qx-note strong')].map((each) => each.textContent),
    // The button is marked by `aria-disabled`, so a click on it still fires. That lets a test
    // click while promoting is not allowed and see that nothing is sent.
    canPromote: () => promote()?.ariaDisabled === 'false',
    async click(element = promote()) {
      element?.click();
      await settle();
    },
    // Finds the stage by part of the button's text, as the button may hold more than the name.
    select: async (name: string) => {
      const buttons = [...dialog.querySelectorAll<HTMLElement>('.track button')];
      buttons.find(({ textContent }) => textContent?.includes(name))!.click();
      await settle();
    },
    tick: async () => {
      dialog.querySelector<HTMLElement>('.approval input')!.click();
      await settle();
    },
  };
}

it('shows and promotes only what was prepared for the selected environment', async () => {
  const { version, canPromote, select, tick, click } = await openPromotion();
  await select('Test');
  // Development was asked for first but is no longer chosen. Its late answer must neither show a
  // version nor allow promoting while test is still pending.
  previews.development.resolve({});
  await settle();
  expect([version(), canPromote()]).toEqual([undefined, false]);
  await click();
  expect(bridge.payloadsOf(IPC.workflow.promote)).toEqual([]);

  previews.test.resolve({});
  // The preview is there, but test needs approval, so promoting has to wait for the tick.
  await vi.waitFor(() => expect([version(), canPromote()]).toEqual(['v1.0.0-test', false]));
  await tick();
  expect(canPromote()).toBe(true);

  // Another environment needs an approval of its own.
  previews.production.resolve({});
  await select('Production');
  await vi.waitFor(() => expect([version(), canPromote()]).toEqual(['v1.0.0-production', false]));
  // Coming back does not restore the earlier tick, even though the release has the same
  // fingerprint as before.
  await select('Test');
  expect(canPromote()).toBe(false);
  await tick();
  await click();
  // Exactly one promotion in the whole test, for the stage on screen; the click before the preview
  // arrived sent none.
  expect(bridge.payloadsOf(IPC.workflow.promote)).toEqual([
    { id: 'w', target: 'test', note: '', approved: true, expectedFingerprint: fingerprint },
  ]);
});

// Each row is tried on development, which needs no approval, so its own fields alone decide. A
// required review blocks promoting until it is approved, whereas a warning is only shown.
it.each<[more: Partial<PromotionPreview>, notices: string[], canPromote: boolean]>([
  [{ blockers: ['Disabled.'] }, ['Promotion blocked'], false],
  [{ prerequisiteSatisfied: false, prerequisite: 'test' }, ['Promotion blocked'], false],
  [{ alreadyCurrent: true }, ['Environment is current'], false],
  [{ reviewRequired: true }, ['Git review required'], false],
  [{ reviewRequired: true, reviewApproved: true }, ['Git review approved'], true],
  [{ warnings: ['One name.'] }, ['Credential boundary'], true],
])('tells what %j means for the release', async (more, expected, isAllowed) => {
  const { notices, canPromote } = await openPromotion();
  previews.development.resolve(more);
  await vi.waitFor(() => expect([notices(), canPromote()]).toEqual([expected, isAllowed]));
});

it('prepares the release again after a decision, but not after a comment', async () => {
  // Matches the preview of test in target and fingerprint and is not stale, so its card counts as
  // current when test is chosen.
  const request = {
    id: 'r',
    workflowName: 'Invoices',
    target: 'test',
    fingerprint,
    title: 'First release',
    description: '',
    state: 'open',
    stale: false,
    git: { commitSha: 'c', branch: 'main', artifactPath: 'a.json' },
    artifacts: [],
    votes: [],
    createdAt: '2027-01-01T00:00:00.000Z',
  };
  // Takes the place of the answer from `beforeEach`, now with a request to comment and decide on.
  bridge.answer(IPC.configurationReview.status, () => ({
    policy: { productionReview: 'required', repositoryPath: '/reviews' },
    requests: [request],
    canDecide: true,
  }));
  bridge.answer(IPC.configurationReview.comment, () => request);
  bridge.answer(IPC.configurationReview.decide, () => request);
  previews.development.resolve({});
  previews.test.resolve({});
  const { select } = await openPromotion();
  await select('Test');

  // Compares the whole label: "Approve exact revision" is on the card and "Approve revision" in
  // the question that follows, and a looser match could press the wrong one.
  const press = async (name: string) => {
    const button = await vi.waitUntil(() => {
      // Runs change detection on every poll, so that a button due to appear gets into the DOM.
      TestBed.tick();
      const buttons = [...document.querySelectorAll<HTMLElement>('.qx-button')];
      return buttons.find(({ textContent }) => textContent.trim() === name);
    });
    button.click();
  };
  const write = async (text: string) => {
    const note = await vi.waitUntil(() =>
      document.querySelector<HTMLInputElement>('qx-review-card input'),
    );
    // The field is cleared once the comment before has gone through. Text written sooner would be
    // wiped by that clearing.
    await vi.waitUntil(() => note.value === '');
    note.value = text;
    // Setting `value` in code fires no event, so the card would not learn of the text without this
    // one.
    note.dispatchEvent(new Event('input'));
  };
  const previewsAsked = () => bridge.payloadsOf(IPC.workflow.promotionPreview).length;
  // The blanks around the text are there to show that a comment is sent trimmed.
  await write(' Why? ');
  await press('Comment');
  await vi.waitFor(() =>
    expect(bridge.payloadsOf(IPC.configurationReview.comment)).toEqual([{ id: 'r', body: 'Why?' }]),
  );
  await write('I see');
  // One for development when the dialog opened and one for test when it was chosen. The comment
  // added none.
  expect(previewsAsked()).toBe(2);
  await press('Approve exact revision');
  await press('Approve revision');
  // The third request follows the decision, which can change whether the release may be promoted.
  await vi.waitFor(() => expect(previewsAsked()).toBe(3));
  expect(bridge.payloadsOf(IPC.configurationReview.decide)).toEqual([
    { id: 'r', decision: 'approve', note: 'I see', expectedFingerprint: fingerprint },
  ]);
});
