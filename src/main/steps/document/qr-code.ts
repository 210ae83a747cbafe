/*
 * Turns a text into a QR code as PNG or SVG. The inputs are brought into range first, then a
 * worker draws the picture, which goes into the step's result. Where an output path is given, the
 * same picture is also written to the workspace, and the written path is published under the
 * result key with `Path` added.
 */
import { NonRetryableError } from '#shared/errors';
import { WORKER_OPS } from '#shared/worker-calls/operations';

import { truncateInline } from '../../step-kit/configuration-preview';
import { stepOutputKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { workerPool } from '../../workers/worker-pool';
import { normaliseHexColor } from '../support/hex-color';
import { writeToWorkspace } from '../support/workspace-output';

const DEFAULT_WIDTH = 600;
const DEFAULT_MARGIN = 2;
const LONGEST_SHOWN = 60;
const TIME_LIMIT_MS = 30_000;

/** Makes a picture of a text that phones can read. */
export const handler: StepHandler = {
  type: 'QR_CODE',
  async execute(step, context) {
    const { bag, log, redact, signal } = context;
    const inputs = new StepInputs(step.inputs, context);
    const data = inputs.text('data');
    if (!data) {
      throw new NonRetryableError(
        'QR Code requires data or text that resolves to a non-empty value.',
      );
    }
    const format = inputs.choice('format', ['png', 'svg'], 'png');
    // Redacted before it is cut: a secret cut at the 60th character might no longer be recognised.
    // The code itself still holds the data as given.
    const shown = redact(data).slice(0, LONGEST_SHOWN);
    log.info(`Generating ${format.toUpperCase()} QR code for "${shown}"…`);
    // A size of 0 counts as none and gives 600, but a margin of 0 is a valid choice and stays,
    // hence `||` for one and `??` for the other. A size of 5000 is drawn at 2000, and one of 10 at
    // 64.
    const code = {
      data,
      format,
      width: within(inputs.number('size') || DEFAULT_WIDTH, 64, 2000),
      margin: within(inputs.number('margin') ?? DEFAULT_MARGIN, 0, 16),
      darkColor: normaliseHexColor(inputs.written('darkColor'), '#0d1117'),
      lightColor: normaliseHexColor(inputs.written('lightColor'), '#ffffff'),
    };
    const options = { timeoutMs: TIME_LIMIT_MS, signal };
    const draw = WORKER_OPS.document.drawQrCode;
    const { picture } = await workerPool.call('pdf', draw, code, options);
    const key = stepOutputKey(step, 'qrCode');
    // Set before the file is written, so the picture is in the results even if the writing fails.
    bag.results[key] = picture;

    const path = inputs.text('outputPath');
    if (!path) return;
    // For PNG, `code.svg` becomes `code.png` and `code.PNG` stays as it is. A name that starts
    // with its dot keeps it: `out/.qr` becomes `out/.qr.png`.
    const named = withExtension(path, `.${format}`);
    if (named !== path) log.info(`QR output extension normalized to .${format}.`);
    // An SVG is text and is written as it is. A PNG arrives as a data URL, so what follows the
    // comma is decoded into bytes.
    const contents =
      format === 'svg' ? picture : Buffer.from(picture.slice(picture.indexOf(',') + 1), 'base64');
    const written = await writeToWorkspace(context, named, contents);
    bag.results[`${key}Path`] = written;
    log.info(`QR code written to ${written}.`);
  },
  summary: (settings) => ({
    data: truncateInline(settings.shown('data'), 100) || 'no data configured',
    size: settings.filled('size', String(DEFAULT_WIDTH)),
    outputKey: settings.stored('outputKey', 'qrCode'),
  }),
};

const within = (value: number, least: number, most: number) =>
  Math.min(most, Math.max(least, Math.trunc(value)));

/** The path with this extension in the place of another one. */
const withExtension = (path: string, extension: string) =>
  path.toLowerCase().endsWith(extension)
    ? path
    : path.replace(/(?<=[^\\/])\.[^.\\/]*$/, '') + extension;
