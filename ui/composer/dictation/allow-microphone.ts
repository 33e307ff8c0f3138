import { desktopBridge, extensionApi, isSidePanel } from "../../client/platform.ts";
import { MicrophoneError, notAllowedText } from "./microphone.ts";

/** Where the page itself can't ask for the microphone, somebody else has to: the system or a tab. */
export async function allowMicrophone(): Promise<void> {
  if (desktopBridge?.microphone) {
    const isAllowed = await desktopBridge.microphone.ask().catch(() => true);
    if (!isAllowed) throw new MicrophoneError("denied", notAllowedText);
  }
  if (isSidePanel) await ensureExtensionMicrophone();
}

/** A side panel can't ask; a page of the same extension can. */
async function ensureExtensionMicrophone(): Promise<void> {
  const state = await navigator.permissions
    .query({ name: "microphone" })
    .then((permission) => permission.state)
    .catch(() => "unknown");
  if (state === "granted" || state === "unknown") return;
  openMicrophonePage();
  throw new MicrophoneError(
    "denied",
    "Allow the microphone in the tab that just opened, then dictate again.",
  );
}

export const openMicrophonePage = () =>
  void extensionApi?.tabs?.create({ url: "microphone.html", active: true });
