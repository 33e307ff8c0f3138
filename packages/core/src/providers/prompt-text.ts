import { escapeAttr } from "@velmora/protocol/escape-attr";
import type { DocumentPart, Part } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";

/** A prefix counts: parameters and longer subtypes may follow. */
const TEXT_TYPE =
  /^(?:text\/|application\/(?:json|xml|yaml|x-yaml|javascript|typescript|x-sh|toml|csv|sql|markdown))/;

/** What a model reads of a message's parts, hidden notes included. */
export function textOf(parts: readonly Part[]): string {
  return parts
    .flatMap((part) => (part.type === "text" || part.type === "context" ? [part.text] : []))
    .filter((text) => text !== "")
    .join("\n\n");
}

export function isTextDocument(mime: string): boolean {
  return TEXT_TYPE.test(mime);
}

/** An attached file for a model that takes none: its text, or a line that says it can't be read. */
export function documentAsText(document: DocumentPart, bytes: Uint8Array): string {
  if (!isTextDocument(document.mime)) {
    return `[Attached file "${document.name}" (${document.mime}) is not supported by this model.]`;
  }
  const text = escapeTags(new TextDecoder().decode(bytes));
  return `<document name="${escapeAttr(document.name)}">\n${text}\n</document>`;
}
