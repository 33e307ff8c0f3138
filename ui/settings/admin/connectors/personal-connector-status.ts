import type {
  McpServerStatus,
  PersonalConnector,
  PersonalConnectorView,
} from "@velmora/protocol/mcp";
import { pluralCount } from "../../../client/plural-count.ts";
import type { PersonalInput } from "./personal-connector-actions.ts";

/** How a person's own connector stands, in a few words, and why it doesn't work. */
export function personalConnectorStatus(
  { connector: { name, enabled }, clash }: PersonalConnectorView,
  status: McpServerStatus | undefined,
): { text: string; error?: string | undefined } {
  if (clash) {
    const error = `An admin's connector is also called ${name}: rename yours.`;
    return { text: "Not used", error };
  }
  if (!enabled) return { text: "Off" };
  if (!status || status.state === "connecting") return { text: "Connecting" };
  if (status.signIn === "needed") return { text: "Not signed in" };
  if (status.signIn === "waiting") return { text: "Waiting for sign-in" };
  if (status.state !== "ready") return { text: "Error", error: status.error };
  const { device, tools } = status;
  return { text: device ? `Ready on ${device}` : `Ready, ${pluralCount(tools.length, "tool")}` };
}

/** Saves a connector as it is: a value of null keeps the one that is stored. */
export function connectorInputFromSaved(connector: PersonalConnector): PersonalInput {
  const { envKeys, headerKeys, ...rest } = connector;
  const kept = (names: readonly string[]) => Object.fromEntries(names.map((name) => [name, null]));
  return { ...rest, env: kept(envKeys), headers: kept(headerKeys) };
}
