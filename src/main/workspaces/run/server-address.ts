const ADDRESS = /https?:\/\/(localhost|127\.0\.0\.1|0\.0\.0\.0)(:\d+)?(\/[^\s"'<>]*)?/i;

/** The first address on this machine that a server prints, as a browser can open it. */
export function detectUrl(text: string): string | null {
  const address = ADDRESS.exec(text)?.[0].replace('0.0.0.0', 'localhost');
  return address === undefined ? null : ofItsOwn(address);
}

/** In "(http://localhost:3000/), or" the last bracket and the comma belong to the sentence. */
function ofItsOwn(address: string): string {
  let open = 0;
  for (const { 0: bracket, index } of address.matchAll(/[()[\]{}]/g)) {
    open += '([{'.includes(bracket) ? 1 : -1;
    if (open < 0) return address.slice(0, index);
  }
  return address.replace(/[,;:!]+$/, '');
}

/** How servers announce their port. Every distance is bounded: the texts come from anywhere. */
const ANNOUNCEMENTS = [
  /\b(?:tomcat|jetty|netty|undertow|kestrel|puma|uvicorn|gunicorn|hypercorn|waitress)\b.{0,80}?\bports?\b[^\d\r\n]{0,12}(\d{2,5})/i,
  /\b(?:listening|started|running|serving|server (?:is )?up)\b.{0,60}?\bport\b[^\d\r\n]{0,6}(\d{2,5})/i,
  /\bport\s{0,9}[:=]?\s{0,9}(\d{2,5})\b.{0,30}?\b(?:listening|started|ready)\b/i,
];

export function detectListeningPort(text: string): number | null {
  for (const announcement of ANNOUNCEMENTS) {
    const port = Number(announcement.exec(text)?.[1]);
    if (port >= 80 && port <= 65_535) return port;
  }
  return null;
}
