/** Base64 and percent-encoding of texts, as UTF-8. */

/** More arguments than this, and a call may fail. */
const CHUNK = 8192;

export function base64Encode(text: string): string {
  const bytes = new TextEncoder().encode(text);
  let binary = '';
  for (let at = 0; at < bytes.length; at += CHUNK) {
    binary += String.fromCharCode(...bytes.subarray(at, at + CHUNK));
  }
  return btoa(binary);
}

/** For addresses: without the characters that mean something there, and without padding. */
export function base64UrlEncode(text: string): string {
  return base64Encode(text).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '');
}

export function base64Decode(text: string): string {
  let base64 = text.replace(/\s+/g, '');
  if (/[-_]/.test(base64)) {
    if (!/^[\w-]+$/.test(base64)) {
      throw new Error('Invalid Base64URL input: unexpected characters.');
    }
    base64 = base64.replaceAll('-', '+').replaceAll('_', '/');
    // A single character left over carries no whole byte.
    if (base64.length % 4 === 1) base64 = base64.slice(0, -1);
  } else {
    if (!/^[A-Za-z\d+/]*={0,2}$/.test(base64)) {
      throw new Error('Invalid Base64 input: unexpected characters.');
    }
    base64 = base64.replace(/=+$/, '');
    if (base64.length % 4 === 1) throw new Error('Invalid Base64 input: incorrect length.');
  }
  const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
  return new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);
}

/** Half of a surrogate pair has no bytes of its own; it counts as an unknown character. */
export function urlEncode(text: string): string {
  return encodeURIComponent(text.toWellFormed());
}

export function urlDecode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    throw new Error('Invalid percent-encoded input: contains a malformed escape sequence.');
  }
}
