import type { Palette } from './palettes';

const SIZE = 256;

/** The application icon in some colours, as the data URL of a PNG image. */
export async function drawAppIcon(colors: Palette['icon']): Promise<string> {
  const image = new Image();
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(appIconSvg(colors))}`;
  await image.decode().catch((cause: unknown) => {
    throw new Error('Failed to load dynamic logo SVG', { cause });
  });
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = SIZE;
  try {
    canvas.getContext('2d')?.drawImage(image, 0, 0, SIZE, SIZE);
    return canvas.toDataURL('image/png');
  } catch (cause) {
    throw new Error('Failed to export dynamic logo', { cause });
  }
}

/** The icon as SVG text: a ring and a tick on a rounded square. */
function appIconSvg([start, end, mark]: Palette['icon']): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="0 0 24 24" fill="none">
<defs><linearGradient id="g" x1="0%" y1="0%" x2="100%" y2="100%"><stop offset="0%" stop-color="${start}"/><stop offset="100%" stop-color="${end}"/></linearGradient></defs>
<rect width="24" height="24" rx="5.5" fill="url(#g)"/>
<g stroke="${mark}" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round"><circle cx="12" cy="12" r="7"/><path d="M9 12l2.5 2.5 4-5"/></g>
</svg>`;
}
