/*
 * Picks an icon for a file by testing its lower-cased name against an ordered list of patterns.
 * The first match wins, and a name that matches none gets the plain File icon.
 */
import {
  Braces,
  File,
  FileArchive,
  FileCode,
  FileCog,
  FileImage,
  FileLock,
  FileSpreadsheet,
  FileText,
  SquareTerminal,
} from "lucide-react";
import type { IconSource } from "../../kit/icon.tsx";

/**
 * "png jpg" becomes \.(?:png|jpg)$. The words enter the pattern unescaped, so they must hold no
 * regex characters.
 */
const extensions = (list: string) => new RegExp(`\\.(?:${list.replaceAll(" ", "|")})$`);

/**
 * Order counts: ".eslintrc.json" gets Braces, although the leading dot would also match the last
 * row.
 */
const icons: readonly (readonly [RegExp, IconSource])[] = [
  [
    extensions(
      "ts tsx js jsx mjs cjs go py rb rs java kt swift c h cc cpp hpp cs php lua vue svelte html css scss sql",
    ),
    FileCode,
  ],
  [extensions("json jsonc json5"), Braces],
  [/\.(?:md|mdx|txt|rst|adoc)$|^(?:readme|license|changelog)/, FileText],
  [extensions("png jpg jpeg gif webp avif svg ico bmp"), FileImage],
  [extensions("csv tsv xls xlsx"), FileSpreadsheet],
  [extensions("zip tar gz tgz bz2 xz 7z rar"), FileArchive],
  [extensions("sh bash zsh fish ps1"), SquareTerminal],
  [/(?:\.lock|lock\.json|lock\.yaml)$/, FileLock],
  [/\.(?:yml|yaml|toml|ini|env|conf|cfg)$|^\.|^(?:dockerfile|makefile)$/, FileCog],
];

/** A picture for what a file's name tells of it. */
export function fileIcon(name: string): IconSource {
  // The patterns are written in lower case, so "README.MD" matches only after this.
  const lower = name.toLowerCase();
  return icons.find(([pattern]) => pattern.test(lower))?.[1] ?? File;
}
