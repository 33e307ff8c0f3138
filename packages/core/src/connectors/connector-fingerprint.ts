import { createHash } from "node:crypto";
import { connectorFingerprintInput } from "@velmora/protocol/device-lending";

/** Stands for exactly the program that a person allowed a connector to run. */
export function connectorFingerprint(
  command: string,
  args: readonly string[],
  envKeys: readonly string[],
): string {
  const agreedTo = connectorFingerprintInput(command, args, envKeys);
  return createHash("sha256").update(agreedTo).digest("hex");
}
