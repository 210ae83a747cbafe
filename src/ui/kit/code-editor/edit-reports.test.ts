/*
 * Checks with fake timers when `EditReports` tells of changes. `open` holds a text that grows
 * letter by letter, with a call of `schedule` after each, and gathers in `told` what is passed on.
 */
import { EditReports } from './edit-reports';

describe('EditReports', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  function open() {
    const told: string[] = [];
    let text = '';
    const reports = new EditReports(
      () => text,
      (each) => told.push(each),
    );
    const type = (letters: string) => {
      for (const letter of letters) {
        text += letter;
        reports.schedule();
      }
    };
    return { told, reports, type };
  }

  // The "!" comes at 299 ms and starts the pause of 300 ms anew, so nothing more is told by 598
  // ms, and the whole text is told at 599 ms.
  it('tells of a burst at its beginning, and once after its end', () => {
    const { told, type } = open();
    type('hello');
    expect(told).toEqual(['h']);
    vi.advanceTimersByTime(299);
    type('!');
    vi.advanceTimersByTime(299);
    expect(told).toEqual(['h']);
    vi.advanceTimersByTime(1);
    expect(told).toEqual(['h', 'hello!']);
    vi.advanceTimersByTime(1000);
    expect(told).toHaveLength(2);
  });

  it('tells at once what waits, and nothing twice', () => {
    const { told, reports, type } = open();
    reports.flush();
    type('ab');
    reports.flush();
    reports.flush();
    expect(told).toEqual(['a', 'ab']);
    reports.reset('from outside');
    expect(reports.known).toBe('from outside');
    expect(reports.isPending).toBe(false);
  });
});
