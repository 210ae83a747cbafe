// Where the publisher of the runtime offers it, and from where its files may come.

export const OLLAMA_SITE = 'https://ollama.com';
export const OLLAMA_DOWNLOAD_URL = `${OLLAMA_SITE}/download`;
/** Tells how large each published model is. */
export const OLLAMA_REGISTRY = 'https://registry.ollama.ai';

export const TRUSTED_DOWNLOAD_HOSTS = [
  'ollama.com',
  'www.ollama.com',
  'github.com',
  'www.github.com',
];
/** The hosts from which released files are served. */
export const TRUSTED_DOWNLOAD_SUFFIXES = ['.githubusercontent.com'];

/** Whether an installer may come from this address. */
export function isTrustedDownloadUrl(candidate: string): boolean {
  const url = URL.parse(candidate);
  if (url?.protocol !== 'https:') return false;
  const { hostname } = url;
  return (
    TRUSTED_DOWNLOAD_HOSTS.includes(hostname) ||
    TRUSTED_DOWNLOAD_SUFFIXES.some(
      (suffix) => hostname.endsWith(suffix) && hostname.length > suffix.length,
    )
  );
}
