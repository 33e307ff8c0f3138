import type { ImageEvent } from "../media-adapter.ts";
import type { ProgressReporter } from "./progress-reporter.ts";

/** Shows the person how a job gets on. Events that tell nothing of that pass by. */
export async function reportEvent(event: ImageEvent, reporter: ProgressReporter): Promise<void> {
  switch (event.type) {
    case "queued":
      reporter.tell({ phase: "queued", ahead: event.ahead });
      break;
    case "loading":
      reporter.tell({ phase: "loading" });
      break;
    case "progress": {
      const { type: _, ...progress } = event;
      reporter.update({ phase: "generating", ...progress });
      break;
    }
    case "preview":
      await reporter.preview({ mime: event.mime, data: event.data });
      break;
  }
}
