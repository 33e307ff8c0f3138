/*
 * Chooses an icon from a file's name in a fixed order: images first, then the table of endings,
 * then a fallback by view kind.
 */
import {
  File,
  FileArchive,
  FileCode,
  FileImage,
  FileSpreadsheet,
  FileText,
  Presentation,
} from "lucide-react";
import { fileEnding, fileViewKind } from "../../client/file-view-kind.ts";
import type { IconSource } from "../../kit/icon.tsx";

const iconsOfEndings: readonly (readonly [string, IconSource])[] = [
  ["md markdown txt docx doc odt pages rtf pdf epub", FileText],
  ["csv tsv xlsx xls ods numbers", FileSpreadsheet],
  ["pptx ppt odp key", Presentation],
  ["zip gz tgz tar 7z rar", FileArchive],
];

export function outputFileIcon(name: string): IconSource {
  const kind = fileViewKind(name);
  if (kind === "image") return FileImage;
  const ending = fileEnding(name);
  // Endings are compared as whole words, so "doc" doesn't match through "docx". Without a match
  // the empty array leaves icon undefined, and the fallback tells text from everything else.
  const [, icon] = iconsOfEndings.find(([endings]) => endings.split(" ").includes(ending)) ?? [];
  return icon ?? (kind === "text" ? FileCode : File);
}
