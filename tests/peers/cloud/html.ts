import type { HttpReply } from './area';

export const escaped = (text: string) =>
  text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

/** A page for people. Only the title is escaped. */
export const page = (title: string, content: string): HttpReply => ({
  headers: { 'content-type': 'text/html; charset=utf-8' },
  body: `<!doctype html><title>${escaped(title)}</title><h1>${escaped(title)}</h1>${content}`,
});
