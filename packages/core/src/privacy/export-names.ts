import type { ArtifactType } from "@velmora/protocol/workspaces";
import type { BlobUse } from "./blob-uses.ts";

/** A file's name from a title, which needn't be unique or hold a single letter that may stay. */
export function stemOf(title: string, id: string): string {
  const readable = title.replace(/[^A-Za-z0-9_ .-]/g, "").trim();
  return `${readable.slice(0, 60) || "untitled"}-${id.slice(0, 8)}`;
}

export function storedFileName(id: string, name: string): string {
  return `files/${id}-${shortName(name.replace(/[\\/:]/g, "_"))}`;
}

const artifactExtensions: Readonly<Record<ArtifactType, string>> = {
  html: "html",
  react: "jsx",
  svg: "svg",
  mermaid: "mmd",
  markdown: "md",
  code: "txt",
};

export function artifactFileName(artifact: {
  readonly id: string;
  readonly title: string;
  readonly type: ArtifactType;
  readonly version: number;
}): string {
  const extension = artifactExtensions[artifact.type] ?? "txt";
  return `artifacts/${stemOf(artifact.title, artifact.id)}-v${artifact.version}.${extension}`;
}

export function attachmentName({ name, sha, mime, ordinal }: BlobUse): string {
  const own = name === undefined ? `${sha.slice(0, 8)}.${extensionOf(mime)}` : cleaned(name);
  return `${String(ordinal).padStart(3, "0")}-${own}`;
}

function cleaned(name: string): string {
  const allowed = name.replace(/[\\/:*?"<>|]/g, "_").replace(/[\0-\x1f]/g, "");
  return shortName(allowed.trim()) || "file";
}

/** File systems take 255 bytes, which a name in Japanese has after 85 letters. Its ending stays. */
function shortName(name: string): string {
  const ending = /\.[\w-]{1,12}$/.exec(name)?.[0] ?? "";
  const letters = [...name.slice(0, name.length - ending.length)];
  while (Buffer.byteLength(letters.join("") + ending) > LONGEST_NAME) letters.pop();
  return letters.join("") + ending;
}

/** In bytes, which leaves room for what stands before a name. */
const LONGEST_NAME = 180;

/** Where the usual file ending isn't the type's own second half. */
const extensions: ReadonlyMap<string, string> = new Map([
  ["image/jpeg", "jpg"],
  ["text/plain", "txt"],
  ["text/markdown", "md"],
  ["audio/mpeg", "mp3"],
  ["audio/mp4", "m4a"],
]);

function extensionOf(mime: string): string {
  return extensions.get(mime) ?? /^[a-z]+\/([a-z0-9]+)/.exec(mime)?.[1] ?? "bin";
}

/** Most media and some documents are compressed already. */
export function isWorthCompressing(mime: string): boolean {
  return mime === "audio/wav" || !/^(image|video|audio)\/|^application\/(pdf|zip)/.test(mime);
}
