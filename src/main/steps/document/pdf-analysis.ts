/*
 * Takes one PDF, the one the step names or else the first attached one, and has a pool worker
 * extract its text under a time limit. The whole text goes into `bag.pdfText` for later steps,
 * while the step's result key gets a beginning of limited length. Without a path the step marks
 * its outputs as skipped and ends without an error. After the extraction it reports what was left
 * out: characters beyond the limit, scanned pages, and other attached PDFs.
 */
import { existsSync } from 'node:fs';

import { NonRetryableError } from '#shared/errors';
import { startOf } from '#shared/text/start-of';
import { WORKER_OPS } from '#shared/worker-calls/operations';
import { parseJson } from '#shared/workflow/json-value';

import { resolveInWorkspace } from '../../security/path-guard';
import { markSkippedOutputs, stepResultKey } from '../../step-kit/result-keys';
import { tellLeftOut } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { workerPool } from '../../workers/worker-pool';
import { attachedPdfs } from '../support/attachments';

const EXTRACT_TIMEOUT_MS = 120_000;
const MOST_PAGES = 500;
const MOST_CHARACTERS = 100_000;
const DEFAULT_CHARACTERS = 2000;

/** Reads the text of a PDF: whole for the AI steps that follow, and its beginning as a result. */
export const handler: StepHandler = {
  type: 'PDF_ANALYSIS',
  async execute(step, context) {
    const { bag, log, signal, workspaceDir } = context;
    const inputs = new StepInputs(step.inputs, context);
    // The first PDF is the default; the others are kept so that the end of the step can say which
    // ones were not read.
    const [first, ...others] = attachedPdfs(workspaceDir);
    const named = inputs.textOr('pdfPath', 'PDF file', first);
    // "{{ input.files }}" names everything that was attached.
    const path = Array.isArray(parseJson(named)) ? first : named;
    if (!path) {
      log.warn('No pdfPath provided and no attached PDF found; skipping PDF analysis.');
      markSkippedOutputs(step, context);
      return;
    }
    if (!workspaceDir) throw new Error('This run has no workspace folder.');
    const filePath = resolveInWorkspace(workspaceDir, path);
    // Checked before the worker is called, so a wrong path fails with its name and is not tried
    // again.
    if (!existsSync(filePath)) {
      throw new NonRetryableError(`There is no file "${path}" in this run's workspace.`);
    }
    // 900 becomes 500, while 0, a negative number or no number gives undefined, which asks for the
    // whole document.
    const maxPages = limit(inputs.number('maxPages'), MOST_PAGES);
    const extent = maxPages ? ` (first ${maxPages} page(s))` : '';
    log.info(`Extracting text from ${path}${extent}…`);
    // Spreading undefined adds nothing, so the worker gets no `maxPages` key at all when there is
    // no limit.
    const payload = { filePath, ...(maxPages && { maxPages }) };
    const options = { timeoutMs: EXTRACT_TIMEOUT_MS, signal };
    const { text, pages, unreadScans } = await workerPool.call(
      'pdf',
      WORKER_OPS.pdf.extract,
      payload,
      options,
    );

    // Here a missing limit falls back to 2000 characters, so the result is bounded even when the
    // step sets nothing.
    const maxChars = limit(inputs.number('maxChars'), MOST_CHARACTERS) ?? DEFAULT_CHARACTERS;
    bag.pdfText = text;
    const key = stepResultKey(step, 'pdfText');
    bag.results[key] = startOf(text, maxChars);
    const read = maxPages ? `${maxPages} of ${pages} page(s) extracted` : `${pages} page(s)`;
    log.info(`Extracted ${text.length} characters from PDF (${read}).`);
    // With 5000 characters and the default limit, the message says that the first 2,000 of 5,000
    // are held. The full text is still in `bag.pdfText`.
    if (text.length > maxChars) {
      const [kept, all] = [maxChars, text.length].map((count) => count.toLocaleString('en-US'));
      tellLeftOut(
        context,
        `results.${key} holds only the first ${kept} of ${all} characters. Raise "Most characters" to have more.`,
      );
    }
    if (unreadScans) {
      tellLeftOut(context, `${unreadScans} of ${pages} pages are scans that were not read.`);
    }
    // Speaks up only when the PDF was picked by default or through a placeholder. A step that has
    // this very path written in it made its own choice.
    if (path === first && inputs.written('pdfPath') !== path && others.length > 0) {
      tellLeftOut(context, `Only ${path} was read, and not ${others.join(', ')}.`);
    }
  },
  summary: (settings) => ({
    pdfPath: settings.shown('pdfPath', 'attached PDF'),
    maxChars: settings.stored('maxChars', 2000),
    outputKey: settings.outputKey('pdfText'),
  }),
};

/** Undefined for what is no limit. */
const limit = (value: number | undefined, most: number): number | undefined =>
  value !== undefined && value > 0 ? Math.min(value, most) : undefined;
