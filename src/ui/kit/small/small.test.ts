/*
 * Covers the way to the clipboard and two small components. The clipboard cases replace globals to
 * steer which way is reached, while the button runs on fake time so that its confirmation can be
 * followed to the millisecond. Each group undoes its replacements afterwards, since they sit on
 * objects that later tests share.
 */
import { TestBed } from '@angular/core/testing';

import { copyToClipboard } from './clipboard';
import { CopyButtonComponent } from './copy-button';
import { FieldErrorComponent } from './field-error';

describe('copyToClipboard', () => {
  afterEach(() => {
    vi.unstubAllGlobals();
    // This one was assigned directly to the document, so unstubbing the globals doesn't remove it.
    Reflect.deleteProperty(document, 'execCommand');
  });

  it('falls back to the next way when one refuses or throws', async () => {
    const copied: string[] = [];
    // The first way rejects and the second declines outside of a secure context, which leaves only
    // the hidden field.
    vi.stubGlobal('orvane', { writeClipboard: () => Promise.reject(new Error('closed')) });
    vi.stubGlobal('isSecureContext', false);
    document.execCommand = () => {
      // Reads the field during the command, the only time at which it is in the page.
      copied.push(document.querySelector('textarea')?.value ?? '');
      return true;
    };
    expect(await copyToClipboard('hello')).toBe(true);
    expect(copied).toEqual(['hello']);
    expect(document.querySelector('textarea')).toBeNull();

    // Now the last way throws as well. The result must be false and not a rejection, and the field
    // must be gone all the same.
    document.execCommand = () => {
      throw new Error('not allowed');
    };
    expect(await copyToClipboard('hello')).toBe(false);
    expect(document.querySelector('textarea')).toBeNull();
  });
});

describe('qx-copy-button', () => {
  afterEach(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });

  it('says that it copied for 1.6 s after the last success', async () => {
    vi.useFakeTimers();
    const writeClipboard = vi.fn(async () => true);
    vi.stubGlobal('orvane', { writeClipboard });
    const fixture = TestBed.createComponent(CopyButtonComponent);
    fixture.componentRef.setInput('text', 'hello');
    fixture.componentRef.setInput('html', '<b>hello</b>');
    fixture.detectChanges();
    const button = (fixture.nativeElement as HTMLElement).querySelector('button');
    const click = async () => {
      button?.click();
      await vi.advanceTimersByTimeAsync(1000);
      fixture.detectChanges();
    };
    // The clicks come at 0 and 1000 ms, and the title is read at 2000. The first click's timer
    // would have ended the confirmation at 1600, so this fails unless the second click cancels it.
    // The new end is 1000 + 1600 = 2600, which the last 600 ms reach.
    await click();
    await click();
    expect(writeClipboard).toHaveBeenCalledWith('hello', '<b>hello</b>');
    expect(button?.title).toBe('Copied!');
    await vi.advanceTimersByTimeAsync(600);
    fixture.detectChanges();
    expect(button?.title).toBe('Copy');
  });
});

describe('qx-field-error', () => {
  it('is there only with a message', async () => {
    const fixture = TestBed.createComponent(FieldErrorComponent);
    const element = fixture.nativeElement as HTMLElement;
    await fixture.whenStable();
    expect(element.children).toHaveLength(0);
    fixture.componentRef.setInput('message', 'Too long.');
    await fixture.whenStable();
    expect(element.querySelector('[role=alert]')?.textContent.trim()).toBe('Too long.');
  });
});
