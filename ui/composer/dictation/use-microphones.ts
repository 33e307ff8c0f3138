import { useEffect, useState } from "react";

export interface MicrophoneList {
  /** What the system calls its own choice. */
  readonly defaultLabel: string | null;
  readonly list: readonly { readonly id: string; readonly label: string }[];
}

const none: MicrophoneList = { defaultLabel: null, list: [] };

export async function listMicrophones(): Promise<MicrophoneList> {
  const devices = await navigator.mediaDevices?.enumerateDevices().catch(() => []);
  const inputs = (devices ?? []).filter(({ kind }) => kind === "audioinput");
  return {
    defaultLabel: inputs.find(({ deviceId }) => deviceId === "default")?.label || null,
    // Browsers hide names, and ids too, until the page has used a microphone.
    list: inputs
      .filter(({ deviceId }) => !["", "default", "communications"].includes(deviceId))
      .map(({ deviceId, label }, index) => ({
        id: deviceId,
        label: label || `Microphone ${index + 1}`,
      })),
  };
}

/** The microphones of this computer, read again whenever they or the trigger change. */
export function useMicrophones(trigger?: unknown): MicrophoneList {
  const [microphones, setMicrophones] = useState(none);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the trigger asks for a new list
  useEffect(() => {
    let isGone = false;
    const read = async () => {
      const list = await listMicrophones();
      if (!isGone) setMicrophones(list);
    };
    void read();
    const devices = navigator.mediaDevices;
    devices?.addEventListener("devicechange", read);
    return () => {
      isGone = true;
      devices?.removeEventListener("devicechange", read);
    };
  }, [trigger]);
  return microphones;
}
