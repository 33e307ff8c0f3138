import { PageInProgress } from "./page-in-progress.tsx";

export function MemorySettings() {
  return <PageInProgress />;
}
