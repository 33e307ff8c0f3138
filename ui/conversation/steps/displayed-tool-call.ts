/*
 * Renames a Read call by what its result holds, so that a picture or a folder listing gets its own
 * words. GenericToolStep passes the outcome to describeToolStep; the copy leaves the step's own
 * call as it was.
 */
import type { ToolCallPart } from "@velmora/protocol/messages";
import { folderEmpty, folderListed } from "@velmora/protocol/tool-texts";
import type { ToolStep } from "../transcript-types.ts";
import { asRecord, asString, toolResultPlainText } from "./tool-call-input.ts";

/** The call as it is put into words: one tool reads files, looks at pictures and lists folders. */
export function displayedToolCall(step: ToolStep): ToolCallPart {
  if (isImageView(step)) return { ...step.call, name: "ViewedImage" };
  if (isFolderListing(step)) return { ...step.call, name: "ListedFolder" };
  return step.call;
}

/**
 * False until a result is there, so a running or failed Read keeps its own name.
 */
const wasRead = ({ call, result }: ToolStep) =>
  call.name === "Read" && result !== undefined && !result.isError;

export const isImageView = (step: ToolStep): boolean =>
  wasRead(step) && !!step.result?.content.some(({ type }) => type === "image");

export function isFolderListing(step: ToolStep): boolean {
  const path = asString(asRecord(step.call.input).file_path);
  const text = toolResultPlainText(step.result);
  return (
    wasRead(step) && [folderListed(path), folderEmpty(path)].some((line) => text.startsWith(line))
  );
}
