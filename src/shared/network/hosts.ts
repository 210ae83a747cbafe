import { type AddressClass, classifyIpAddress, stripBrackets } from './ip-address';

/** Names under which clouds hand out the credentials of a machine. */
const METADATA_HOSTNAMES = new Set([
  'metadata',
  'metadata.google.internal',
  'instance-data',
  'instance-data.ec2.internal',
]);

export function isLinkLocalHost(host: string): boolean {
  return METADATA_HOSTNAMES.has(stripBrackets(host)) || classifyIpAddress(host) === 'link-local';
}

/** True for every way to name this machine. */
export function isLoopbackHost(host: string): boolean {
  const name = stripBrackets(host);
  return (
    name === '' ||
    name === 'localhost' ||
    name.endsWith('.localhost') ||
    isLoopback(classifyIpAddress(name))
  );
}

export function isPrivateOrLocalHost(host: string): boolean {
  return isLoopbackHost(host) || isLinkLocalHost(host) || classifyIpAddress(host) === 'private';
}

/** Addresses that lead to this machine. */
export function isLoopback(kind: AddressClass | undefined): boolean {
  return kind === 'loopback' || kind === 'unspecified';
}
