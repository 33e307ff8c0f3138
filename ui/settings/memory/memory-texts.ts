import {
  FIXED_MEMORY_TITLES,
  isFixedMemorySection,
  type MemoryEntry,
} from "@velmora/protocol/memory";
import { useAccount } from "../../client/account-queries.ts";
import { usePrefs } from "../../client/prefs-queries.ts";

/** The two sections of which everybody has one entry, written or not. */
export type FixedSection = keyof typeof FIXED_MEMORY_TITLES;
export const fixedSections = ["preferences", "profile"] as const satisfies FixedSection[];

export const isEmptyEntry = (entry: MemoryEntry | undefined) =>
  !entry || (entry.summary.trim() === "" && entry.details.trim() === "");

/** How texts about the memory name the person. */
export function useMemoryPersonName(): string {
  const callMe = usePrefs().prefs?.callMe.trim();
  const [firstName] = useAccount().account?.name.trim().split(/\s+/) ?? [];
  return callMe || firstName || "you";
}

export const fixedMemorySummary = (section: FixedSection, name: string) =>
  section === "preferences" ? `How ${name} wants Velmora to respond` : `Who ${name} is`;

/** The entry of an address; a fixed section is also found, or begun, by its name. */
export function findMemoryEntry(entries: readonly MemoryEntry[], id: string) {
  const byName = fixedSections.find((section) => section === id);
  const entry =
    entries.find((one) => one.id === id) ??
    (byName && entries.find(({ section }) => section === byName));
  const fixed = entry && isFixedMemorySection(entry.section) ? entry.section : byName;
  return { entry, fixed, title: fixed ? FIXED_MEMORY_TITLES[fixed] : entry?.title };
}
