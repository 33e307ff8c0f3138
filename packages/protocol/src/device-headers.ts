import { DEVICE_HEADERS, DeviceInfo } from "./device-link.ts";

/** What a device sends with the request that opens its link. */
export function deviceHeaders({ id, name, platform }: DeviceInfo): Record<string, string> {
  return {
    [DEVICE_HEADERS.id]: id,
    [DEVICE_HEADERS.name]: toHeader(name),
    [DEVICE_HEADERS.platform]: toHeader(platform),
  };
}

/** Null when the headers don't tell which device it is. */
export function deviceFromHeaders(
  headers: Readonly<Record<string, string | readonly string[] | undefined>>,
): DeviceInfo | null {
  const text = (name: string) => fromHeader(String(headers[name] ?? ""));
  const device = DeviceInfo.safeParse({
    id: text(DEVICE_HEADERS.id),
    name: text(DEVICE_HEADERS.name),
    platform: text(DEVICE_HEADERS.platform),
  });
  return device.data ?? null;
}

/** A header carries bytes, each as one character; computers have names such as “Zoë’s MacBook”. */
function toHeader(text: string): string {
  const oneLine = text.replace(/\p{Cc}/gu, " ");
  return String.fromCharCode(...new TextEncoder().encode(oneLine));
}

function fromHeader(text: string): string {
  return new TextDecoder().decode(Uint8Array.from(text, (byte) => byte.charCodeAt(0)));
}
