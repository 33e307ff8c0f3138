import { hostname, type NetworkInterfaceInfo, networkInterfaces } from "node:os";
import { cutText } from "../cut-text.ts";

/** Adapters of containers and virtual machines, and links between two devices. */
const NOT_THE_NETWORK = /^(docker|br-|veth|vmnet|vboxnet|virbr|awdl|llw|bridge|vEthernet)/i;
const LINK_LOCAL = /^169\.254\./;
const PRIVATE = /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./;

export interface Machine {
  readonly interfaces: NodeJS.Dict<
    readonly Pick<NetworkInterfaceInfo, "address" | "family" | "internal">[]
  >;
  readonly hostName: string;
  readonly platform: NodeJS.Platform;
}

/** What other devices open to reach a port of this computer, the most useful first. */
export function shareAddresses(port: number, machine: Machine = thisMachine()): string[] {
  const found = Object.entries(machine.interfaces)
    .filter(([name]) => !NOT_THE_NETWORK.test(name))
    .flatMap(([, addresses = []]) => addresses)
    .filter(({ family, internal }) => family === "IPv4" && !internal)
    .map(({ address }) => address)
    .filter((address) => !LINK_LOCAL.test(address));
  const privateFirst = [
    ...found.filter((address) => PRIVATE.test(address)),
    ...found.filter((address) => !PRIVATE.test(address)),
  ];
  const hosts = new Set([...privateFirst, ...nameOnNetwork(machine)]);
  return [...hosts].map((host) => `http://${host}:${port}`);
}

/** What people call this computer. */
export function shareName(hostName = hostname()): string {
  return cutText(hostName.replace(/\.local\.?$/i, ""), 80);
}

function thisMachine(): Machine {
  return { interfaces: networkInterfaces(), hostName: hostname(), platform: process.platform };
}

function nameOnNetwork({ hostName, platform }: Machine): string[] {
  const name = hostName.replace(/\.$/, "");
  if (!name) return [];
  // A Mac tells its neighbours this name, and its own programs often the bare one.
  return [platform === "darwin" && !/\.local$/i.test(name) ? `${name}.local` : name];
}
