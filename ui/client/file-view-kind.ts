export type FileViewKind = "image" | "markdown" | "text" | "other";

const endingsOf = (kind: FileViewKind, endings: string) =>
  endings.split(" ").map((ending): [string, FileViewKind] => [ending, kind]);

const kinds = new Map([
  ...endingsOf("image", "png jpg jpeg gif webp avif"),
  ...endingsOf("markdown", "md markdown"),
  ...endingsOf(
    "other",
    "docx doc xlsx xls pptx ppt odt ods odp pages numbers key pdf rtf epub zip gz tgz tar 7z rar " +
      "mp3 wav m4a mp4 mov webm ico heic tiff psd sqlite db woff2 ttf",
  ),
]);

/** What follows a name's last dot, in small letters; nothing without a dot. */
export const fileEnding = (name: string): string =>
  /\.([^.]*)$/.exec(name)?.[1]?.toLowerCase() ?? "";

/** How the app can show a file; `other` it can't. */
export const fileViewKind = (name: string): FileViewKind => kinds.get(fileEnding(name)) ?? "text";
