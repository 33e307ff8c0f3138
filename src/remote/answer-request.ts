import { cutText } from "@velmora/core/cut-text";
import { messageOf } from "@velmora/core/message-of";
import type { DeviceToServer, ServerToDevice } from "@velmora/protocol/device-link";
import type { DeviceLinkOptions } from "./device-link.ts";
import { lendsNothing, Refusal } from "./refusal.ts";

const MAX_ERROR_CHARS = 2000;

/** Does what the server asks once, or tells why not. Never fails. */
export async function answerRequest(
  { id, request }: Extract<ServerToDevice, { t: "req" }>,
  { services, device }: Pick<DeviceLinkOptions, "services" | "device">,
): Promise<DeviceToServer> {
  try {
    if (!services) throw new Refusal("unsupported", lendsNothing(device.name));
    return { t: "res", id, ok: true, value: await services.request(request) };
  } catch (error) {
    const code = error instanceof Refusal ? error.code : "failed";
    return { t: "res", id, ok: false, code, error: cutText(messageOf(error), MAX_ERROR_CHARS) };
  }
}
