/*
 * Declares the settings entries of the "memory" page as plain data, passed through `rowsOfPage`
 * and spread into one flat array.
 */
import { rowsOfPage } from "./setting-index-row.ts";

/**
 * No entry here sets `available`, so none of them depends on the device, the server mode or a
 * feature being on. Four of the five carry the keyword "remember"; "memory.import" has the word
 * only inside its description, as "remembers". Keep such overlaps in mind when changing keywords,
 * since one word can point to several entries.
 */
export const memoryRows = [
  ...rowsOfPage("memory", [
    {
      id: "memory.searchChats",
      label: "Search and reference chats",
      description: "Let Velmora search for relevant details in your past chats.",
      keywords: ["past chats", "history", "remember", "recall"],
    },
    {
      id: "memory.generate",
      label: "Generate memory from chats",
      description: "Let Velmora remember details from your chats.",
      keywords: ["remember", "learn", "past chats"],
    },
    {
      id: "memory.sensitive",
      label: "Include sensitive topics in memory",
      description:
        "Let Velmora remember details about sensitive topics like health or religious beliefs.",
      keywords: ["health", "religion", "private", "remember"],
    },
    {
      id: "memory.import",
      label: "Import memory from other AI providers",
      description: "Bring what another assistant remembers about you into Velmora.",
      keywords: ["transfer", "switch", "another assistant", "bring over"],
    },
    {
      id: "memory.entries",
      label: "Your memory",
      description: "What Velmora remembers about you. It reads this in your chats.",
      keywords: ["remember", "forget", "facts", "about me", "profile"],
    },
  ]),
];
