import { BlockList, isIP } from "node:net";

const PRIVATE_NETWORKS = new BlockList();
for (const [network, prefix] of [
  ["127.0.0.0", 8],
  ["10.0.0.0", 8],
  ["172.16.0.0", 12],
  ["192.168.0.0", 16],
  ["169.254.0.0", 16],
  // Shared by carriers and Tailscale.
  ["100.64.0.0", 10],
] as const) {
  PRIVATE_NETWORKS.addSubnet(network, prefix);
}
PRIVATE_NETWORKS.addAddress("::1", "ipv6");
PRIVATE_NETWORKS.addSubnet("fc00::", 7, "ipv6");
PRIVATE_NETWORKS.addSubnet("fe80::", 10, "ipv6");

/** Whether what is sent to the host stays on networks that the person trusts, even unencrypted. */
export function isPrivateHost(host: string): boolean {
  const name = host.toLowerCase().replace(/^\[(.*)\]$/, "$1");
  const family = isIP(name);
  if (family) return PRIVATE_NETWORKS.check(name, family === 6 ? "ipv6" : "ipv4");
  return !name.includes(".") || /\.(?:localhost|local|ts\.net)$/.test(name);
}
