/*
 * Turns a screenshot from the computer into a tool answer of two parts: a text with the facts and
 * the controls, then the image, which goes into the blob store and is referred to by its hash.
 */
import type { ImagePart } from "@velmora/protocol/messages";
import { screenshotSentence } from "@velmora/protocol/tool-texts";
import type { ToolOutput } from "../agent-tool.ts";
import type { ComputerToolDeps, Image, Screenshot } from "./computer.ts";

/** Windows read from the first sentence what was looked at. */
export async function screenshotOutput(
  deps: ComputerToolDeps,
  shot: Screenshot,
  lead = "",
): Promise<ToolOutput> {
  const { display, width, height, note, elements } = shot;
  const facts = screenshotSentence(display, width, height);
  // Empty or absent parts are dropped first, so they leave no stray spaces.
  const sentences = [lead, facts, note].filter(Boolean).join(" ");
  const controls = elements?.length
    ? ["Controls (aim at one with element instead of a coordinate):", ...elements.map(controlLine)]
    : [];
  const text = [sentences, ...controls].join("\n");
  return { content: [{ type: "text", text }, await storeImage(deps, shot)] };
}

type Control = NonNullable<Screenshot["elements"]>[number];

/**
 * Number 1, role button, name "Send", an empty value and disabled give: [1] button "Send"
 * (disabled). Quoting as JSON keeps a name with line breaks on one line.
 */
function controlLine({ n, role, name, value, disabled }: Control): string {
  const named = name ? ` ${JSON.stringify(name)}` : "";
  const holds = value ? ` = ${JSON.stringify(value)}` : "";
  return `[${n}] ${role}${named}${holds}${disabled ? " (disabled)" : ""}`;
}

export async function storeImage(
  { blobs }: ComputerToolDeps,
  { data, mime }: Image,
): Promise<ImagePart> {
  const { sha256 } = await blobs.put(Buffer.from(data, "base64"), mime);
  return { type: "image", mime, blob: sha256 };
}
