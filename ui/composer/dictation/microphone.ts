/*
 * Opens microphones, sorts the browser's failures into a few kinds with readable messages, and
 * remembers which microphone was chosen. The choice lives in stored text, not in React: setting it
 * writes the text and then signals, and `useMicrophoneId` reads it again on that signal or on a
 * storage event. `openMicrophone` doesn't look up the choice itself but takes the id as an
 * argument.
 */
import { useSyncExternalStore } from "react";
import { createSignal } from "../../client/signal.ts";
import { readStoredText, storeText } from "../../client/stored-text.ts";

export class MicrophoneError extends Error {
  readonly kind: "denied" | "missing" | "busy" | "unsupported" | "insecure";

  constructor(kind: MicrophoneError["kind"], message: string) {
    super(message);
    this.kind = kind;
  }
}

export const notAllowedText = "Velmora isn’t allowed to use the microphone.";

/** Opens the microphone, or the system's own one where the chosen one is gone. */
export async function openMicrophone(deviceId: string | null): Promise<MediaStream> {
  // Browsers leave `mediaDevices` out on insecure pages, so its absence has two causes with
  // different remedies.
  if (!navigator.mediaDevices) {
    throw window.isSecureContext
      ? new MicrophoneError("unsupported", "This browser has no microphone access.")
      : new MicrophoneError(
          "insecure",
          "The browser only lets a secure page use the microphone: open Velmora over https, or at localhost on this computer.",
        );
  }
  try {
    return await navigator.mediaDevices.getUserMedia({
      audio: {
        channelCount: 1,
        echoCancellation: true,
        noiseSuppression: true,
        autoGainControl: true,
        ...(deviceId && { deviceId: { exact: deviceId } }),
      },
    });
  } catch (failure) {
    const error = toMicrophoneError(failure);
    // An `exact` id that no device has makes the request fail as overconstrained, which counts as
    // missing. The second try has no id, so it can't get here again and the recursion ends after
    // one step.
    if (deviceId && error.kind === "missing") return openMicrophone(null);
    throw error;
  }
}

export function toMicrophoneError(failure: unknown): MicrophoneError {
  // Anything can be thrown; what isn't an `Error` gets an empty name and ends in the default case.
  const { name, message } = failure instanceof Error ? failure : { name: "", message: "" };
  switch (name) {
    case "NotAllowedError":
    case "SecurityError":
    case "PermissionDeniedError":
      return new MicrophoneError("denied", notAllowedText);
    case "NotFoundError":
    case "DevicesNotFoundError":
    // The device id is the only exact constraint asked for, so this means that the chosen
    // microphone isn't there.
    case "OverconstrainedError":
      return new MicrophoneError("missing", "No microphone was found.");
    case "NotReadableError":
    case "TrackStartError":
    case "AbortError":
      return new MicrophoneError(
        "busy",
        "The microphone couldn’t be started. Another app may be using it.",
      );
    default:
      // The browser's own message is kept for unknown failures, and the general sentence is used
      // only when it is empty.
      return new MicrophoneError("unsupported", message || "The microphone couldn’t be started.");
  }
}

const choiceKey = "velmora.dictation.microphone";
const choiceChanged = createSignal();

/** Null for the system's own choice. It stays with this computer. */
export const storedMicrophoneId = () => readStoredText(choiceKey);

export function setMicrophoneId(id: string | null): void {
  // Stored before the signal, because listeners read the text again as soon as they are told.
  storeText(choiceKey, id);
  choiceChanged.emit();
}

export const useMicrophoneId = () => useSyncExternalStore(onChoice, storedMicrophoneId);

function onChoice(listener: () => void): () => void {
  // Needed beside the storage event, which the browser doesn't fire in the window that made the
  // change.
  const stop = choiceChanged.on(listener);
  // Other windows tell by the storage.
  window.addEventListener("storage", listener);
  return () => {
    stop();
    window.removeEventListener("storage", listener);
  };
}
