/*
 * Answers clicks anywhere inside rendered Markdown: the clicked element is traced up to its button
 * and from there to its block, so one listener can serve many blocks. Wrapping switches at once,
 * while copying goes on after the function has returned and marks the button only once the
 * clipboard has reported success.
 */
import { copyToClipboard } from '../small/clipboard';

export interface CodeBlockOptions {
  /** Decides when the "Copied!" goes; by default after two seconds. */
  readonly track?: (reset: () => void) => void;
  readonly onCopied?: () => void;
  readonly onCopyFailed?: () => void;
}

const COPIED_MS = 2000;

/** Serves the buttons of code blocks. True when the click was on one of them. */
export function handleCodeBlockClick(event: Event, options: CodeBlockOptions = {}): boolean {
  const { target } = event;
  if (!(target instanceof Element)) return false;
  const wrapButton = target.closest('.qx-code-block-wrap');
  if (wrapButton) {
    toggleWrapping(wrapButton);
    return true;
  }
  const copyButton = target.closest('.qx-code-block-copy');
  if (!copyButton) return false;
  const code = copyButton.closest('.qx-code-block')?.querySelector('pre code')?.textContent;
  // Without text nothing is copied and no callback runs, yet the click still counts as handled.
  if (code) void copy(code, copyButton, options);
  return true;
}

function toggleWrapping(button: Element): void {
  const block = button.closest('.qx-code-block');
  if (!block) return;
  const wraps = block.classList.toggle('is-wrapped');
  button.setAttribute('aria-pressed', String(wraps));
  button.setAttribute('title', wraps ? 'Turn off line wrapping' : 'Wrap long lines');
  setText(button, '.qx-wrap-text', wraps ? 'Wrap' : 'No wrap');
}

async function copy(code: string, button: Element, options: CodeBlockOptions): Promise<void> {
  // A `track` from the caller replaces the timer entirely, so the label stays "Copied!" until the
  // caller runs `reset`.
  const { track = (reset) => setTimeout(reset, COPIED_MS), onCopied, onCopyFailed } = options;
  // A rejection becomes false, so both ways of failing end in `onCopyFailed`.
  const copied = await copyToClipboard(code).catch(() => false);
  if (!copied) {
    onCopyFailed?.();
    return;
  }
  button.classList.add('copied');
  setText(button, '.qx-copy-text', 'Copied!');
  track(() => {
    button.classList.remove('copied');
    setText(button, '.qx-copy-text', 'Copy');
  });
  onCopied?.();
}

function setText(button: Element, selector: string, text: string): void {
  const label = button.querySelector(selector);
  if (label) label.textContent = text;
}
