import { readFile } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';

const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

/**
 * The build names these after their content, so the browser may keep them, and the code that it
 * compiled from them.
 */
const NAMED_BY_CONTENT = /^\/(media\/)?[\w-]+-\w{8}\.\w+$/;

/** Answers with a file of the screens. */
export async function answerScreenFile(folder: string, path: string): Promise<Response> {
  try {
    const { pathname } = new URL(path, 'http://screens');
    const file = join(
      folder,
      decodeURIComponent(pathname),
      pathname.endsWith('/') ? 'index.html' : '',
    );
    if (!file.startsWith(folder + sep)) throw new Error('The path leads out of the folder.');
    return new Response(await readFile(file), {
      headers: {
        'Content-Type': TYPES[extname(file)] ?? 'application/octet-stream',
        'Cache-Control': NAMED_BY_CONTENT.test(pathname)
          ? 'max-age=31536000, immutable'
          : 'no-cache',
      },
    });
  } catch {
    return new Response('Not found', { status: 404 });
  }
}
