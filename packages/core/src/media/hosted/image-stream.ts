import { rec, str } from "../../loose-values.ts";
import { parseSSE } from "../../providers/http/sse-reader.ts";
import type { ImageEvent, ImageInstance } from "../media-adapter.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import { failure, streamedError, usageEvent } from "../requests/service-answers.ts";

/** Some services and models answer at once, although a stream was asked for. */
export const isStream = ({ headers }: Response) =>
  !headers.get("content-type")?.includes("application/json");

/** Pictures that come with previews of themselves, as OpenAI streams them. Ends with a `finish`. */
export async function* imageStream(
  instance: ImageInstance,
  response: Response,
  signal: AbortSignal,
): AsyncGenerator<ImageEvent, void, undefined> {
  if (!response.body) throw new Error(`${instance.name} sent an empty answer.`);
  let count = 0;
  for await (const events of parseSSE(response.body, signal)) {
    for (const { event, data } of events) {
      const record = rec(JSON.parse(data));
      // What a generation and an edit call their events differs only before the last word.
      const type = str(record.type) ?? event;
      const image = str(record.b64_json);
      if (type === "error") {
        yield streamedError(instance, record);
        return;
      }
      if (image && type.endsWith("partial_image")) {
        const mime = `image/${str(record.output_format) ?? "png"}`;
        yield { type: "preview", mime, data: image };
      } else if (image && type.endsWith("completed")) {
        count += 1;
        yield { type: "image", bytes: bytesOfBase64(image) };
        const usage = usageEvent(record.usage);
        if (usage) yield usage;
      }
    }
  }
  if (count > 0) {
    yield { type: "finish", reason: "done" };
    return;
  }
  const message = `${instance.name} closed the stream before the image came.`;
  yield failure({ code: "stream_truncated", message, retryable: true });
}
