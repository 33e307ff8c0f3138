import { v6Bytes } from "../http/v6-bytes.ts";

/**
 * Who counts as one caller: an address, or over IPv6 the /64 network, all of whose addresses a single
 * computer can use.
 */
export function networkOf(ip: string | undefined): string {
  const mapped = /^::ffff:(\d+(?:\.\d+){3})$/i.exec(ip ?? "")?.[1];
  const bytes = mapped ? undefined : v6Bytes(ip ?? "");
  return mapped ?? bytes?.slice(0, 8).join(".") ?? ip ?? "";
}
