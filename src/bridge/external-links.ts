/**
 * Keeps a window with its application. Links and scripts that lead elsewhere are reported in place
 * of opening; only empty and generated pages open in a window of their own.
 */
export function interceptExternalLinks(report: (address: string) => void): void {
  const openWindow = window.open.bind(window);
  window.open = (url, target, features) => {
    const address = url === undefined || url === '' ? 'about:blank' : absolute(url);
    if (/^(about:blank|blob:)/.test(address)) return openWindow(url, target, features);
    report(address);
    return null;
  };

  for (const click of ['click', 'auxclick'] as const) {
    addEventListener(click, (event) => {
      const link = event.composedPath().find((element) => element instanceof HTMLAnchorElement);
      if (event.defaultPrevented || !link?.href || link.hasAttribute('download')) return;
      const isPlain = event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey;
      const staysHere = link.origin === location.origin && ['', '_self'].includes(link.target);
      if (isPlain && staysHere) return;
      event.preventDefault();
      report(link.href);
    });
  }
}

function absolute(url: string | URL): string {
  return URL.canParse(url, document.baseURI) ? new URL(url, document.baseURI).href : String(url);
}
