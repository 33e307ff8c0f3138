/*
 * Wraps text in a UTF-8 Blob and hands it to downloadBlob.
 */
import { downloadBlob } from "./download-blob.ts";

export function downloadText(name: string, text: string): void {
  downloadBlob(name, new Blob([text], { type: "text/plain;charset=utf-8" }));
}
