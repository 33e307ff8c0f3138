const privateRanges =
  /^(127|10|192\.168|172\.(1[6-9]|2\d|3[01])|169\.254|100\.(6[4-9]|[7-9]\d|1[01]\d|12[0-7]))\./;

/** Whether an address leads to this computer or into a private network. */
export function isPrivateHost(address: string): boolean {
  const host = URL.parse(address)?.hostname.toLowerCase();
  if (!host) return false;
  // Names of one label, and IPv6 addresses.
  if (!host.includes(".")) return true;
  return /\.(local|localhost)$/.test(host) || (/^[\d.]+$/.test(host) && privateRanges.test(host));
}
