import { PageInProgress } from "./page-in-progress.tsx";

export function FoldersSettings() {
  return <PageInProgress />;
}
