/** Reads a PDF beside the backend's own thread, which a large one would stop for seconds. */
import { parentPort, workerData } from "node:worker_threads";
import { getDocumentProxy } from "unpdf";
import { messageOf } from "../message-of.ts";
import type { PdfAnswer, PdfRequest } from "./pdf-text.ts";

parentPort?.postMessage(await answer(workerData as PdfRequest));

async function answer({ bytes, maxChars }: PdfRequest): Promise<PdfAnswer> {
  try {
    return { text: await textOf(bytes, maxChars) };
  } catch (error) {
    return { error: messageOf(error) };
  }
}

async function textOf(bytes: Uint8Array, maxChars: number): Promise<string> {
  // Its warnings about odd fonts would end up in the backend's own output.
  const document = await getDocumentProxy(bytes, { verbosity: 0 });
  try {
    let text = "";
    for (let number = 1; number <= document.numPages && text.length <= maxChars; number++) {
      const page = await document.getPage(number);
      const { items } = await page.getTextContent();
      const lines = items.map((item) =>
        "str" in item ? item.str + (item.hasEOL ? "\n" : "") : "",
      );
      text += `${text && "\n\n"}--- page ${number} ---\n${lines.join("").trim()}`;
      page.cleanup();
    }
    return text;
  } finally {
    await document.loadingTask.destroy();
  }
}
