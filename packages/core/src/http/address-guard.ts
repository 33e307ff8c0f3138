/**
 * Addresses that a model, a web page or a person supplied must not lead to this machine or its
 * network. The guard resolves a name once and hands back what it checked: a request that connects
 * to these addresses can't be sent elsewhere by a second answer of the name's server.
 */
import { lookup } from "node:dns/promises";
import { isIP, type LookupFunction } from "node:net";
import { v6Bytes } from "./v6-bytes.ts";

export interface PinnedAddress {
  readonly address: string;
  readonly family: 4 | 6;
}

/** The checked addresses of a host, never empty. */
export interface AddressPin {
  readonly addresses: readonly PinnedAddress[];
}

/** Every address of a name. */
export type ResolveHost = (host: string) => Promise<readonly string[]>;

const systemLookup: ResolveHost = async (host) => {
  const found = await lookup(host, { all: true, order: "verbatim" });
  return found.map((each) => each.address);
};

/** Throws for a host that has even one blocked address. Redirects have to be checked again. */
export async function resolvePublicHost(
  host: string,
  allowPrivate: boolean,
  resolve: ResolveHost = systemLookup,
): Promise<AddressPin> {
  const name = host.replace(/^\[(.*)\]$/, "$1");
  const found = isIP(name) ? [name] : await resolve(name).catch(() => []);
  for (const address of found) {
    const reason = blockedAddress(address, allowPrivate);
    if (reason) throw new Error(`${host} resolves to ${reason}, which WebFetch may not access.`);
  }
  if (found.length === 0) throw new Error(`Can't resolve ${host}.`);
  return {
    addresses: found.map((address) => ({ address, family: address.includes(":") ? 6 : 4 })),
  };
}

export async function assertPublicHost(
  host: string,
  allowPrivate: boolean,
  resolve?: ResolveHost,
): Promise<void> {
  await resolvePublicHost(host, allowPrivate, resolve);
}

/** A name look-up for a connection that answers from the pin, whatever name it is asked for. */
export function pinnedLookup(pin: AddressPin): LookupFunction {
  return (_host, { family, all }, callback) => {
    const ofFamily = pin.addresses.filter((each) => each.family === family);
    const answer = ofFamily.length > 0 ? ofFamily : [...pin.addresses];
    const [first] = answer;
    if (all) callback(null, answer);
    else if (first) callback(null, first.address, first.family);
  };
}

/** Why an address is off limits. A text that is no address isn't blocked. */
export function blockedAddress(ip: string, allowPrivate: boolean): string | undefined {
  const dotted = toV4(ip);
  if (dotted) return blockedV4(dotted, allowPrivate);
  const bytes = v6Bytes(ip);
  if (!bytes) return undefined;
  const embedded = embeddedV4(bytes);
  if (embedded) return blockedV4(embedded, allowPrivate);

  const [first = 0, second = 0] = bytes;
  if (bytes.slice(0, 15).every((byte) => byte === 0)) return "this machine";
  if (first === 0xfe && (second & 0xc0) === 0x80) return "a link-local address";
  if ((first & 0xfe) === 0xfc) return allowPrivate ? undefined : PRIVATE;
  if (first === 0xff) return "a multicast address";
  return undefined;
}

const PRIVATE = "a private network address";

function blockedV4(bytes: readonly number[], allowPrivate: boolean): string | undefined {
  const [a = 0, b = 0] = bytes;
  if (a === 127 || a === 0) return "this machine";
  if (a === 169 && b === 254) return "a link-local address (cloud metadata)";
  if (a >= 224) return "a multicast or reserved address";
  const isPrivate =
    a === 10 ||
    (a === 172 && b >= 16 && b <= 31) ||
    (a === 192 && b === 168) ||
    (a === 100 && b >= 64 && b <= 127);
  return isPrivate && !allowPrivate ? PRIVATE : undefined;
}

/** The IPv4 address that an IPv6 address stands for, in any of the four ways to write one. */
function embeddedV4(bytes: readonly number[]): readonly number[] | undefined {
  const beginsWith = (...prefix: number[]) => prefix.every((byte, at) => bytes[at] === byte);
  const last = bytes.slice(12);
  const zeros = (count: number) => new Array<number>(count).fill(0);
  if (beginsWith(...zeros(10), 255, 255)) return last;
  if (beginsWith(...zeros(12))) {
    const isOwn = beginsWith(...zeros(16)) || beginsWith(...zeros(15), 1); // `::` and `::1`
    return isOwn ? undefined : last;
  }
  if (beginsWith(0, 100, 255, 155, ...zeros(8))) return last;
  if (beginsWith(0x20, 0x02)) return bytes.slice(2, 6);
  return undefined;
}

function toV4(text: string): readonly number[] | undefined {
  const groups = /^(?:::ffff:)?(\d{1,3})\.(\d{1,3})\.(\d{1,3})\.(\d{1,3})$/i.exec(text);
  return groups?.slice(1).map(Number);
}
