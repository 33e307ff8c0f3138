/*
 * Loads a JSON settings file and sorts what can be used from what is wrong. Reading parses the
 * text, drops providers of retired types, writes the document back if that changed it, and then
 * checks it against the schema. Bad content comes back as an error text beside the usable
 * sections, while a failing read rejects.
 */
import { RETIRED_PROVIDER_TYPES } from "@velmora/protocol/models";
import { SettingsSchema } from "@velmora/protocol/settings";
import type { z } from "zod";
import type { NodeWorkspaceFs } from "../fs/local-files.ts";
import { isPlainObject } from "../json-path.ts";
import { messageOf } from "../message-of.ts";

export type SettingsDocument = Readonly<Record<string, unknown>>;

export interface SettingsFile {
  readonly path: string;
  readonly fs: Pick<NodeWorkspaceFs, "read" | "write" | "watch">;
}

export interface SettingsContent {
  /** What the file says. */
  readonly raw: SettingsDocument;
  /** The part of it that counts: one bad entry takes its whole section out, and no other. */
  readonly valid: SettingsDocument;
  readonly error: string | null;
  /** The file holds something else than a JSON object, which writing would destroy. */
  readonly unreadable: boolean;
}

export async function readSettings({ path, fs }: SettingsFile): Promise<SettingsContent> {
  const text = await fs.read(path);
  // A blank file counts as `{}`: it still goes through the schema, but is not marked unreadable.
  if (!text?.trim()) return contentOf({});
  let found: unknown;
  try {
    found = JSON.parse(text);
  } catch (error) {
    return unreadable(`Invalid JSON: ${messageOf(error)}`);
  }
  if (!isPlainObject(found)) return unreadable("Settings file must contain a JSON object");

  const document = withoutRetiredProviders(found);
  // Compares identity: a new object comes back only when a provider was dropped, so other reads
  // write nothing.
  if (document !== found) {
    // When this fails, the next start tries again.
    await writeSettings({ path, fs }, document).catch(() => {});
  }
  return contentOf(document);
}

export async function writeSettings(file: SettingsFile, document: SettingsDocument): Promise<void> {
  await file.fs.write(file.path, `${JSON.stringify(document, null, 2)}\n`);
}

export function contentOf(raw: SettingsDocument): SettingsContent {
  const issues = SettingsSchema.safeParse(raw).error?.issues;
  if (!issues) return { raw, valid: raw, error: null, unreadable: false };
  // The first path step names the section, so an issue at `["providers", 2, "type"]` takes out all
  // of `providers`. An issue with the root itself has an empty path, which puts `undefined` in the
  // set and leaves `valid` empty.
  const failing = new Set(issues.map(({ path }) => path[0]));
  const sections = Object.entries(raw).filter(([key]) => !failing.has(key));
  return {
    raw,
    valid: failing.has(undefined) ? {} : Object.fromEntries(sections),
    error: issues.map(describeIssue).join("; "),
    unreadable: false,
  };
}

export function describeIssue({ path, message }: z.core.$ZodIssue): string {
  return `${path.join(".") || "settings"}: ${message}`;
}

/**
 * `raw` is empty here although the file has content, so check `unreadable` before writing anything
 * based on it.
 */
const unreadable = (error: string) => ({ raw: {}, valid: {}, error, unreadable: true });

/** The same document when it has none. */
function withoutRetiredProviders(document: SettingsDocument): SettingsDocument {
  const { providers } = document;
  if (!Array.isArray(providers)) return document;
  // Entries that are not objects stay in, for the schema to judge.
  const isRetired = (provider: unknown) =>
    isPlainObject(provider) && RETIRED_PROVIDER_TYPES.includes(String(provider.type));
  if (!providers.some(isRetired)) return document;
  return { ...document, providers: providers.filter((provider) => !isRetired(provider)) };
}
