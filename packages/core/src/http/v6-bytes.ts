/*
 * Turns the text of an IPv6 address into bytes: a dotted IPv4 tail becomes two hex groups, and a
 * zone after "%" is dropped.
 */
import { isIPv6 } from "node:net";

/** The 16 bytes of an IPv6 address. */
export function v6Bytes(text: string): readonly number[] | undefined {
  const address = text.replace(/%.*$/, "").replace(/(?<=:)\d+(?:\.\d+){3}$/, (dotted) => {
    const [a = 0, b = 0, c = 0, d = 0] = dotted.split(".").map(Number);
    return `${(a * 256 + b).toString(16)}:${(c * 256 + d).toString(16)}`;
  });
  if (!isIPv6(address)) return undefined;
  const [head = [], tail = []] = address
    .split("::")
    .map((side) => (side === "" ? [] : side.split(":")));
  // For "fe80::1" each side has one group, so six zeros go between.
  const zeros = new Array<string>(8 - head.length - tail.length).fill("0");
  return [...head, ...zeros, ...tail].flatMap((group) => {
    const value = Number.parseInt(group, 16);
    return [value >> 8, value & 255];
  });
}
