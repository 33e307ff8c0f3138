import { expect, test } from "vitest";
import { scanNetwork } from "./scan-network.ts";

const at = (address: string) => [{ address, internal: false }];
const ok = { ok: true, app: "velmora" };

/** Servers by their address; whatever else is asked never answers. */
function network(servers: Record<string, unknown>) {
  const asked: string[] = [];
  const send: typeof fetch = async (input, { signal } = {}) => {
    const { hostname } = new URL(String(input));
    asked.push(hostname);
    const answer = servers[hostname];
    if (answer !== undefined) return new Response(JSON.stringify(answer));
    return new Promise((_, fail) => signal?.addEventListener("abort", () => fail(signal.reason)));
  };
  return { asked, send };
}

test("servers of ours are found on this computer and its first two real networks", async () => {
  const { asked, send } = network({
    "127.0.0.1": { ...ok, version: "1.0", name: "Mine", url: "https://our.example" },
    "192.168.1.20": { ...ok, url: "https://our.example/path", more: true },
    "192.168.1.21": { ok: true, app: "another" },
    "10.0.0.254": { ...ok, more: "x".repeat(2048) },
  });
  const told: unknown[] = [];
  const interfaces = {
    docker0: at("172.17.0.1"),
    utun3: at("10.9.0.1"),
    "My Tailscale": at("10.8.0.1"),
    en0: [...at("192.168.1.5"), { address: "fe80::1", internal: false }, ...at("203.0.113.5")],
    en1: [...at("192.168.1.6"), { address: "10.7.0.1", internal: true }],
    en2: at("10.0.0.3"),
    en3: at("10.1.0.3"),
  };
  const soon = () => AbortSignal.timeout(100);
  const found = await scanNetwork(interfaces, send, (server) => told.push(server), soon);
  expect(found).toEqual([
    {
      url: "http://127.0.0.1:7340",
      host: "This computer",
      version: "1.0",
      name: "Mine",
      publicUrl: "https://our.example",
    },
    { url: "http://192.168.1.20:7340", host: "192.168.1.20:7340", version: null, name: null },
  ]);
  expect(told).toEqual(found);
  expect(new Set(asked.map((host) => host.replace(/\.\d+$/, "")))).toEqual(
    new Set(["127.0.0", "192.168.1"]),
  );
});
