import { useSearch } from "@tanstack/react-router";
import { MemoryOverview } from "./memory/memory-overview.tsx";
import { MemoryView } from "./memory/memory-view.tsx";

/** What the assistant remembers: all of it, or the one entry that the address names. */
export function MemorySettings() {
  const { memory } = useSearch({ strict: false }) as { memory?: string };
  return memory ? <MemoryView key={memory} id={memory} /> : <MemoryOverview />;
}
