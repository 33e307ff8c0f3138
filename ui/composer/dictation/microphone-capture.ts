/*
 * Opens a microphone and feeds it through an audio worklet, which posts back chunks of 16-bit
 * samples with their loudness. Each chunk goes to `onAudio` first and then to `onLevel`. The
 * caller owns the returned capture and has to call `stop` to release the microphone and the audio
 * context.
 */
import { DICTATION_SAMPLE_RATE } from "@velmora/protocol/dictation";
import { MicrophoneError, openMicrophone } from "./microphone.ts";
import type { PcmChunk } from "./pcm-chunks.ts";
import workletUrl from "./pcm-worklet.ts?worker&url";

export interface CaptureListeners {
  readonly onAudio: (samples: Int16Array<ArrayBuffer>) => void;
  /** From 0 to 1. */
  readonly onLevel: (level: number) => void;
  /** The microphone is gone. */
  readonly onEnded: () => void;
}

export interface MicrophoneCapture {
  stop(): void;
}

/** Listens to the microphone until `stop`. */
export async function captureMicrophone(
  deviceId: string | null,
  { onAudio, onLevel, onEnded }: CaptureListeners,
): Promise<MicrophoneCapture> {
  // Outside the `try`, so its precise errors, such as a refused permission, reach the caller
  // unchanged.
  const stream = await openMicrophone(deviceId);
  const tracks = stream.getAudioTracks();
  let context: AudioContext | undefined;
  const close = () => {
    for (const track of tracks) track.stop();
    void context?.close();
  };

  let source: AudioNode;
  let node: AudioWorkletNode;
  try {
    ({ context, source } = openContext(stream));
    await context.audioWorklet.addModule(workletUrl);
    node = new AudioWorkletNode(context, "velmora-dictation-pcm", {
      numberOfInputs: 1,
      numberOfOutputs: 0,
      channelCount: 1,
      channelCountMode: "explicit",
    });
  } catch {
    // The stream is already open here; without this the microphone would stay on after the
    // failure.
    close();
    throw new MicrophoneError("unsupported", "The microphone’s sound couldn’t be read.");
  }

  let isStopped = false;
  const ended = () => {
    if (!isStopped) onEnded();
  };
  node.port.onmessage = ({ data }: MessageEvent<PcmChunk>) => {
    if (isStopped) return;
    onAudio(new Int16Array(data.pcm));
    // Speech has a low mean level, so it is raised fourfold for display: 0.1 becomes 0.4, and 0.25
    // or more gives 1.
    onLevel(Math.min(1, data.level * 4));
  };
  source.connect(node);
  // A browser may create the context suspended, and no sound flows through it until it resumes.
  if (context.state === "suspended") context.resume().catch(() => {});
  for (const track of tracks) track.addEventListener("ended", ended);
  return {
    stop() {
      if (isStopped) return;
      // Set before the teardown, so that neither a late chunk nor an ended track reaches the
      // listeners, and a second `stop` does nothing.
      isStopped = true;
      source.disconnect();
      node.port.onmessage = null;
      close();
    },
  };
}

/** Some browsers connect a microphone only to a context of its own rate; the worklet takes any. */
function openContext(stream: MediaStream) {
  const open = (options: AudioContextOptions) => {
    const context = new AudioContext({ latencyHint: "interactive", ...options });
    try {
      return { context, source: context.createMediaStreamSource(stream) };
    } catch (error) {
      // The failed context is closed before the next attempt, as an open one holds on to audio
      // resources.
      void context.close();
      throw error;
    }
  };
  try {
    return open({ sampleRate: DICTATION_SAMPLE_RATE });
  } catch {
    // Runs at the browser's default rate; the worklet then converts, for example 48,000 frames a
    // second to 16,000 samples.
    return open({});
  }
}
