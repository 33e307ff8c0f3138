import { isIPv4 } from "node:net";
import type { NetworkInterfaceInfo } from "node:os";
import { readCapped } from "@velmora/core/http/read-capped";
import { parseJson } from "@velmora/core/loose-values";
import { mapAtMost } from "@velmora/core/map-at-most";
import { type FoundServer, Health } from "@velmora/protocol/connection";

const DEFAULT_PORT = 7340;
const PROBE_TIMEOUT_MS = 600;
const SCAN_TIMEOUT_MS = 3000;
const PROBES_AT_ONCE = 128;
const MAX_SUBNETS = 2;
const MAX_ANSWER = 2048;
const THIS_COMPUTER = "127.0.0.1";

/** Interfaces that lead to virtual machines, containers and tunnels rather than to the local network. */
const VIRTUAL = new RegExp(
  [
    "^(?:lo|utun|tun|tap|wg|ppp|ipsec|gif|stf|awdl|llw|anpi)",
    "^(?:bridge|docker|br-|veth|virbr|vboxnet|vmnet|zt)",
    "tailscale|zerotier|vethernet|virtualbox|vmware|hyper-v|vpn|wsl",
  ].join("|"),
  "i",
);

/** As `networkInterfaces` of the operating system answers them. */
type Interfaces = NodeJS.Dict<Pick<NetworkInterfaceInfo, "address" | "internal">[]>;

/** Looks for servers on this computer and its local networks, and tells of each as soon as it answers. */
export async function scanNetwork(
  interfaces: Interfaces,
  send: typeof fetch,
  onFound: (server: FoundServer) => void,
  timeout: (ms: number) => AbortSignal = AbortSignal.timeout,
): Promise<FoundServer[]> {
  const found: FoundServer[] = [];
  const end = timeout(SCAN_TIMEOUT_MS);
  await mapAtMost(PROBES_AT_ONCE, candidates(interfaces), async (address) => {
    if (end.aborted) return;
    const url = `http://${address}:${DEFAULT_PORT}`;
    const signal = AbortSignal.any([end, timeout(PROBE_TIMEOUT_MS)]);
    const health = await probe(url, send, signal);
    if (!health || end.aborted) return;
    const server = serverOf(address, url, health);
    found.push(server);
    onFound(server);
  });
  return found;
}

function candidates(interfaces: Interfaces): string[] {
  const hosts = Array.from({ length: 254 }, (_, index) => index + 1);
  const neighbours = localSubnets(interfaces).flatMap((subnet) =>
    hosts.map((host) => `${subnet}.${host}`),
  );
  return [THIS_COMPUTER, ...neighbours];
}

/** The first three numbers of the addresses on each local network. */
function localSubnets(interfaces: Interfaces): string[] {
  const addresses = Object.entries(interfaces).flatMap(([name, entries = []]) =>
    VIRTUAL.test(name) ? [] : entries,
  );
  const subnets = addresses
    .filter(({ address, internal }) => !internal && isIPv4(address) && isLocal(address))
    .map(({ address }) => address.slice(0, address.lastIndexOf(".")));
  return [...new Set(subnets)].slice(0, MAX_SUBNETS);
}

const isLocal = (address: string) => /^(?:10|192\.168|172\.(?:1[6-9]|2\d|3[01]))\./.test(address);

/** Null for whatever isn't a server of ours. */
async function probe(url: string, send: typeof fetch, signal: AbortSignal): Promise<Health | null> {
  try {
    const response = await send(`${url}/api/health`, { signal, redirect: "error" });
    const body = response.ok ? await readCapped(response, MAX_ANSWER) : null;
    const text = new TextDecoder().decode(body ?? undefined);
    return Health.safeParse(parseJson(text)).data ?? null;
  } catch {
    return null;
  }
}

function serverOf(address: string, url: string, health: Health): FoundServer {
  const { version = null, name = null, url: publicUrl = "" } = health;
  return {
    url,
    host: address === THIS_COMPUTER ? "This computer" : `${address}:${DEFAULT_PORT}`,
    version,
    name,
    ...(/^https?:\/\/[^/]+$/.test(publicUrl) && { publicUrl }),
  };
}
