import { expect, test } from "vitest";
import { parseConnection } from "./parse-connection.ts";

const chosen = (serverUrl: string) => parseConnection({ mode: "server", serverUrl });

test.each([
  ["https://192.168.1.20:8443/base///", "https://192.168.1.20:8443/base"],
  [" http://192.168.1.20:7340/ ", "http://192.168.1.20:7340"],
  ["https://ada:secret@Our.example:443/?a=1#b", "https://our.example"],
  ["http://studio", "http://studio"],
  ["http://studio.local", "http://studio.local"],
  ["http://box.tail.ts.net", "http://box.tail.ts.net"],
  ["http://100.100.1.1", "http://100.100.1.1"],
  ["http://[fd00::1]", "http://[fd00::1]"],
  ["http://[fe80::1]:80", "http://[fe80::1]"],
])("%s is known as %s", (typed, serverUrl) => {
  expect(chosen(typed)).toEqual({ mode: "server", serverUrl });
});

test.each([
  ["http://203.0.113.5", "Use https:// for 203.0.113.5. "],
  ["http://100.128.0.1", "Use https:// for 100.128.0.1. "],
  ["http://172.32.0.1", "Use https:// for "],
  ["http://[2001:db8::1]", "Use https:// for "],
  ["http://fd.example", "Use https:// for "],
  ["http://local.example", "Use https:// for "],
  ["ftp://studio", "The server URL must start with https:// or http://."],
  ["our server", "Enter the full server URL, for example https://"],
  [`https://our.example/${"x".repeat(2048)}`, "Choose this computer or enter a server URL."],
])("%s is refused: %s", (typed, message) => {
  expect(() => chosen(typed)).toThrow(message);
});
