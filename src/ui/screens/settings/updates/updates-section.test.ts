/*
 * Checks which buttons and words the updates section shows for a row of states. A fake bridge
 * takes the place of the other side of IPC: it answers what the component asks when it is created,
 * and then tells it a new state as an event. open() does both in that order and hands back what
 * was rendered for the tests to compare.
 */
import { TestBed } from '@angular/core/testing';

import { IPC_EVENTS } from '#shared/channels';
import type { UpdateState } from '#shared/records/update-state';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { UpdatesSectionComponent } from './updates-section';

let bridge: ReturnType<typeof installFakeBridge>;
// The answers have to be in place before a component exists, because its constructor already asks
// for the current state.
beforeEach(() => {
  bridge = installFakeBridge();
  bridge.answer('update:check', () => ({ status: 'idle' }));
  bridge.answer('update:state', () => ({ status: 'idle' }));
  TestBed.configureTestingModule({ providers: windowProviders });
});
afterEach(() => bridge.remove());

/**
 * Five notes are one more than the section shows, so 'Four' must appear and 'Five' must not.
 */
const release = {
  version: '2.1.0',
  currentVersion: '2.0.0',
  notes: ['One', 'Two', 'Three', 'Four', 'Five'],
  downloadUrl: null,
  releaseNotesUrl: null,
};

async function open(state: UpdateState) {
  const fixture = TestBed.createComponent(UpdatesSectionComponent);
  await fixture.whenStable();
  // Told only once the first answer has settled; an 'idle' that arrived later could replace the
  // state under test.
  bridge.tell(IPC_EVENTS.updateChanged, state);
  await fixture.whenStable();
  const host: HTMLElement = fixture.nativeElement;
  const buttons = [...host.querySelectorAll('button')];
  const textOf = (element: Element) => element.textContent.trim();
  return {
    text: textOf(host),
    labels: buttons.map(textOf),
    press(label: string) {
      buttons.find((button) => textOf(button) === label)?.click();
      return fixture.whenStable();
    },
  };
}

// Texts such as 'Currentv2.0.0' have no space because textContent puts nothing between elements.
// The 'ready' state carries no currentVersion, hence 'Currentcurrent'.
it.each<[UpdateState, labels: string[], shown: string[], hidden: string[]]>([
  [{ status: 'idle' }, ['Check now'], ['Orvane is up to date'], ['Current', 'Latest']],
  [
    { ...release, status: 'available', required: false },
    ['Update now', 'Check now'],
    ['Currentv2.0.0', 'Latestv2.1.0', 'Four'],
    ['Five', 'Required'],
  ],
  [
    { ...release, status: 'blocked', minimumSupportedVersion: '2.0.5' },
    ['Update now', 'Check now'],
    ['Requiredv2.0.5'],
    [],
  ],
  [
    { status: 'ready', version: '2.1.0', notes: [] },
    ['Restart now', 'Check now'],
    ['Currentcurrent', 'Restart when convenient'],
    [],
  ],
  [
    { status: 'manual', version: '2.1.0', currentVersion: '2.0.0' },
    ['Open download again', 'Check now'],
    ['The installer opened in your browser.'],
    [],
  ],
  [{ status: 'error', message: 'The disk is full.' }, ['Check now'], ['The disk is full.'], []],
])('shows the state %j and what fits it', async (state, labels, shown, hidden) => {
  const section = await open(state);
  expect(section.labels).toEqual(labels);
  for (const text of shown) expect(section.text).toContain(text);
  for (const text of hidden) expect(section.text).not.toContain(text);
});

it('neither checks nor downloads while a download runs', async () => {
  const section = await open({ ...release, status: 'downloading', progress: 40 });
  // Counted after opening, so that the questions asked at the start are not taken for a reaction
  // to the press.
  const before = bridge.sent.length;
  await section.press('Check now');
  expect(bridge.sent).toHaveLength(before);
});
