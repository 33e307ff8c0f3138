import { PageInProgress } from "./page-in-progress.tsx";

export function ShortcutsSettings() {
  return <PageInProgress />;
}
