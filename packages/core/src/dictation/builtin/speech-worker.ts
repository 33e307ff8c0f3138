/** The thread that runs the speech model, for all dictations at once. */
import { parentPort, workerData } from "node:worker_threads";
import { messageOf } from "../../message-of.ts";
import type { SpeechAnswer, SpeechRequest } from "./speech-messages.ts";
import { type SpeechStream, StreamingRecognizer } from "./streaming-recognizer.ts";

/** Half a second, so that a first word which begins at once is heard whole. */
const QUIET_BEFORE = 8_000;
/** The model answers with a delay: only this brings out the last words. */
const QUIET_AFTER = 19_200;

interface OpenStream {
  readonly stream: SpeechStream;
  text: string;
}

const streams = new Map<number, OpenStream>();
const tell = (answer: SpeechAnswer) => parentPort?.postMessage(answer);

try {
  const recognizer = new StreamingRecognizer(workerData);
  parentPort?.on("message", (request: SpeechRequest) => {
    try {
      handle(request, recognizer);
    } catch (error) {
      streams.delete(request.id);
      tell({ type: "error", id: request.id, message: messageOf(error) });
    }
  });
  tell({ type: "ready" });
} catch (error) {
  tell({ type: "failed", message: messageOf(error) });
}

function handle(request: SpeechRequest, recognizer: StreamingRecognizer): void {
  const { id } = request;
  const open = streams.get(id);
  switch (request.type) {
    case "open": {
      const stream = recognizer.open(request.language);
      stream.hear(new Float32Array(QUIET_BEFORE));
      streams.set(id, { stream, text: "" });
      return;
    }
    case "audio": {
      if (!open) return;
      open.stream.hear(request.samples);
      const text = open.stream.text();
      if (text === open.text) return;
      open.text = text;
      tell({ type: "text", id, text });
      return;
    }
    case "finish":
      streams.delete(id);
      open?.stream.hear(new Float32Array(QUIET_AFTER));
      open?.stream.end();
      tell({ type: "final", id, text: open?.stream.text() ?? "" });
      return;
    case "close":
      streams.delete(id);
  }
}
