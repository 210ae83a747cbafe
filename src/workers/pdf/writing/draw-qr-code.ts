import type { QrCode } from '#shared/worker-calls/document';

/** The markup of an SVG, or the data URL of a PNG. */
export async function drawQrCode(code: QrCode): Promise<string> {
  const { default: encoder } = await import('qrcode');
  const { data, format, width, margin, darkColor, lightColor } = code;
  const look = {
    errorCorrectionLevel: 'M',
    width,
    margin,
    color: { dark: darkColor, light: lightColor },
  } as const;
  return format === 'svg'
    ? encoder.toString(data, { ...look, type: 'svg' })
    : encoder.toDataURL(data, { ...look, type: 'image/png' });
}
